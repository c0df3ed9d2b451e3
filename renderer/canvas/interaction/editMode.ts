/**
 * In edit mode, elements can be moved by hand, connected, and relations be chosen and removed. Nothing leads there: people
 * look at the board, and its layouts put the elements in their places.
 */
export const IS_EDITING: boolean = false
