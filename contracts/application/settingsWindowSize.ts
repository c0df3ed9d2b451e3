/** Of the settings' page, in a window of its own and as a dialog. */
export const SETTINGS_WINDOW_SIZE = { width: 650, height: 520 } as const
