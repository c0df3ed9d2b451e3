// Measures of the board in world units. Layouts leave the room that names and frames take when they are drawn.

export const CANVAS_NODE_GAP = 24
/** For the name below a picture. */
export const CANVAS_NODE_LABEL_SPACE = 19
export const CANVAS_NODE_ROW_GAP = CANVAS_NODE_GAP + CANVAS_NODE_LABEL_SPACE

/** How far a folder's frame reaches beyond its pictures; the title stands above them. */
export const FOLDER_FRAME_TOP_SPACE = 76
export const FOLDER_FRAME_BOTTOM_SPACE = 42
export const FOLDER_FRAME_HORIZONTAL_PADDING = 24
/** Between two frames. */
export const FOLDER_FRAME_GAP = 16
