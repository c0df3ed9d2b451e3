import { join } from 'node:path'
import type { DesktopShell } from '../../desktop/DesktopShell'

export function applicationIcon({ paths }: DesktopShell): string {
  return join(paths.application, 'resources', 'icon', 'icon.png')
}

export function migrationDirectory({ isPackaged, paths }: DesktopShell): string {
  return join(isPackaged ? paths.resources : paths.application, 'migrations')
}
