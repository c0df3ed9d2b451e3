/** What people may write about a file, in characters. */
export const ASSET_NOTE_MAX_LENGTH = 2000
