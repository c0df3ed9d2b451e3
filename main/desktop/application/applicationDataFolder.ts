import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'

/** The folder in which the platform keeps the data of all applications. */
export function applicationDataFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return APPDATA || join(homedir(), 'AppData', 'Roaming')
  return XDG_CONFIG_HOME && isAbsolute(XDG_CONFIG_HOME) ? XDG_CONFIG_HOME : join(homedir(), '.config')
}
