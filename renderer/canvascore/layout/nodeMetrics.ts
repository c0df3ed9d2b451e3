// Measures of the board in world units. Layouts leave the room that names and frames take when they are drawn.

export const CANVAS_NODE_GAP = 24
/** Between a picture and its name. */
export const CANVAS_NODE_LABEL_TOP_GAP = 5
export const CANVAS_NODE_LABEL_HEIGHT = 14
export const CANVAS_NODE_LABEL_SPACE = CANVAS_NODE_LABEL_TOP_GAP + CANVAS_NODE_LABEL_HEIGHT
export const CANVAS_NODE_ROW_GAP = CANVAS_NODE_GAP + CANVAS_NODE_LABEL_SPACE

/** How far a folder's frame reaches beyond its pictures; the title stands above them. */
export const FOLDER_FRAME_TOP_SPACE = 76
export const FOLDER_FRAME_BOTTOM_SPACE = 42
export const FOLDER_FRAME_HORIZONTAL_PADDING = 24
/** Between two frames. */
export const FOLDER_FRAME_GAP = 16
