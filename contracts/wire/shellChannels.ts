/** What the bridge and the desktop shell tell each other besides the application's own channels. */
export const shellChannels = {
  /** Page to shell: there is something to show. */
  painted: 'desktop:painted',
  /** Shell to page: the keys of the application menu, as `keyNames` writes them. */
  menuKeys: 'desktop:menu-keys',
  /** Page to shell: one of those keys was pressed, and no view used it. */
  pressMenuKey: 'desktop:press-menu-key',
  /** Shell to page: a `FilePathsAnswer`. */
  filePaths: 'desktop:file-paths',
} as const

/** Begins the console line by which a page hands files over, to learn where they lie. */
export const FILE_PATHS_QUESTION = 'desktop:where-are-these-files'

export interface FilePathsAnswer {
  readonly id: number
  readonly paths: readonly string[]
}
