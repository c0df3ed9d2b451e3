import type Database from 'better-sqlite3'

export type ProjectDatabase = Database.Database

/** Opens the library at the newest schema version; the file is copied aside before it is migrated. */
export function openProjectDatabase(_databasePath: string, _migrationDirectory: string): ProjectDatabase {
  throw new Error('Not built yet')
}
