// Views that are built and tested, but offered to nobody yet. Each switch opens one of them.

/** The board's toolbar keeps boards under a name. The space's own versions keep the files as well. */
export const SHOW_CANVAS_VIEWS: boolean = false

/** The board's toolbar adds whole folders. A folder belongs into the space's own, by the system's means. */
export const FOLDER_IMPORT_ENABLED: boolean = false

/** Bubbles lead newcomers from tool to tool. */
export const ONBOARDING_ENABLED: boolean = false

/**
 * The board's toolbar turns on the mode in which elements can be moved by hand and connected. People look at the board,
 * and its layouts put the elements in their places.
 */
export const EDIT_MODE_TOGGLE_VISIBLE: boolean = false

/** The preview's side panel lists what a file is related to. Relations are drawn on boards. */
export const RELATION_INSPECTOR_TAB_VISIBLE: boolean = false
