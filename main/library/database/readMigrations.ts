import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Migration {
  readonly version: number
  /** File name of the script. */
  readonly name: string
  readonly sql: string
}

/** The numbered scripts of the folder, in the order in which they apply. */
export function readMigrations(migrationDirectory: string): Migration[] {
  return readdirSync(migrationDirectory)
    .filter((name) => /^\d{4}_.+\.sql$/.test(name))
    .sort()
    .map((name) => ({
      version: Number(name.slice(0, 4)),
      name,
      sql: readFileSync(join(migrationDirectory, name), 'utf8'),
    }))
}
