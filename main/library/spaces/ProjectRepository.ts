import type { ProjectCanvasDocument } from '../../../contracts/spaces/canvasRecords'
import type { CreateProjectRequest, LocalProject } from '../../../contracts/spaces/spaceRecords'
import type { ProjectDatabase } from '../database/openProjectDatabase'

/** Spaces and their canvas documents. A removed space keeps its rows until it is purged. */
export class ProjectRepository {
  constructor(readonly database: ProjectDatabase) {}

  /** Active spaces, most recently updated first. */
  list(): LocalProject[] {
    throw new Error('Not built yet')
  }

  getById(_projectId: string): LocalProject | null {
    throw new Error('Not built yet')
  }

  getBySourceDirectory(_sourceDirectory: string): LocalProject | null {
    throw new Error('Not built yet')
  }

  getDeletedBySourceDirectory(_sourceDirectory: string): LocalProject | null {
    throw new Error('Not built yet')
  }

  create(_request: CreateProjectRequest): LocalProject {
    throw new Error('Not built yet')
  }

  /** Hides an active space; false when there is none. */
  delete(_projectId: string): boolean {
    throw new Error('Not built yet')
  }

  /** Removes the space for good; answers the content hashes that no space holds any more, null for an unknown space. */
  purge(_projectId: string): string[] | null {
    throw new Error('Not built yet')
  }

  /** Brings a removed space back; null when it was not removed. */
  restore(_projectId: string, _name?: string | null): LocalProject | null {
    throw new Error('Not built yet')
  }

  updateSourceDirectory(_projectId: string, _sourceDirectory: string): LocalProject | null {
    throw new Error('Not built yet')
  }

  loadCanvas(_projectId: string): ProjectCanvasDocument | null {
    throw new Error('Not built yet')
  }

  saveCanvas(_projectId: string, _payload: string): ProjectCanvasDocument {
    throw new Error('Not built yet')
  }

  listProjectContentHashes(_projectId: string): string[] {
    throw new Error('Not built yet')
  }
}
