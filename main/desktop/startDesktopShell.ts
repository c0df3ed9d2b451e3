import type { DesktopShell } from './DesktopShell'

export interface DesktopShellOptions {
  readonly name: string
  readonly version: string
  readonly isPackaged: boolean
  /** The folder that holds the application's own files. */
  readonly applicationFolder: string
  /** The packaged resources; without it the application folder. */
  readonly resourcesFolder?: string
  /** Where the pages come from: a folder of built files, or the address of a server during development. */
  readonly pages: { readonly folder: string } | { readonly server: string }
  /** The script that every page runs first. */
  readonly bridgeFile: string
  /** The icon of the windows and, where there is one, the dock. */
  readonly iconFile?: string
}

/** Builds the shell. Its windows open once it is ready; see `DesktopShell` for the order of calls. */
export function startDesktopShell(_options: DesktopShellOptions): DesktopShell {
  throw new Error('The desktop shell is being built.')
}
