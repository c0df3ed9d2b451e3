/** The size of the settings, in a window of their own and as a dialog. */
export const SETTINGS_WINDOW_SIZE = { width: 650, height: 520 } as const
