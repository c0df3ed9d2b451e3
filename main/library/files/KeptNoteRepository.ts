import type { AssetNote } from '../../../contracts/assets/assetRecords'
import type { ProjectDatabase } from '../database/openProjectDatabase'

/** Keeps people's notes on files for the pages, whose own storage is written to the disk only later. */
export class KeptNoteRepository {
  readonly #statements: ReturnType<typeof prepareStatements>

  constructor(database: ProjectDatabase) {
    this.#statements = prepareStatements(database)
  }

  keep(note: AssetNote): void {
    this.#statements.keep.run(note)
  }

  listSavedAfter(time: number): AssetNote[] {
    return this.#statements.listSavedAfter.all(time)
  }
}

function prepareStatements(database: ProjectDatabase) {
  return {
    keep: database.prepare<[AssetNote]>(`
      INSERT INTO kept_notes (project_id, asset_id, note, saved_at) VALUES (@projectId, @assetId, @note, @savedAt)
      ON CONFLICT (project_id, asset_id) DO UPDATE SET note = excluded.note, saved_at = excluded.saved_at
      WHERE saved_at < excluded.saved_at`),
    listSavedAfter: database.prepare<[number], AssetNote>(`
      SELECT project_id AS projectId, asset_id AS assetId, note, saved_at AS savedAt FROM kept_notes
      WHERE saved_at > ? ORDER BY saved_at`),
  }
}
