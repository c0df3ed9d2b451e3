import type { AppStatus } from '../../contracts/application/applicationRecords'
import type { AppUpdateState } from '../../contracts/application/updateRecords'
import type { DesktopAsset } from '../../contracts/assets/assetRecords'
import type { ProjectFile } from '../../contracts/spaces/fileIndexRecords'
import type { ScanJobSummary } from '../../contracts/spaces/scanRecords'
import type { LocalProject } from '../../contracts/spaces/spaceRecords'
import type { ImportState } from '../filemanager/importing/ImportState'
import { createStore } from '../shell/store/createStore'

/** Everything that the main window knows. Functions in this folder change it, views read it. */
export interface AppState {
  /** Null until the first read has ended, and after it failed. */
  readonly status: AppStatus | null
  readonly updateState: AppUpdateState | null
  readonly isUpdateOpen: boolean

  /** The one created or bound to its folder last comes first. */
  readonly projects: readonly LocalProject[]
  readonly projectsLoaded: boolean
  readonly isCreating: boolean
  readonly deleteTarget: LocalProject | null
  /** The space whose card has the focus when home is seen again. */
  readonly returnProjectId: string | null
  /** By the space's identifier. */
  readonly fileCounts: ReadonlyMap<string, number>
  readonly scanJobs: ReadonlyMap<string, ScanJobSummary>
  /** The file whose picture a space's card shows. */
  readonly cardPictures: ReadonlyMap<string, ProjectFile | undefined>
  /** Running imports, by the space's identifier. */
  readonly imports: ReadonlyMap<string, ImportState>
  /** Spaces whose scan is worth seeing, since the user waits for it. */
  readonly shownScans: ReadonlySet<string>

  readonly openingProjectId: string | null
  readonly activeProject: LocalProject | null
  readonly files: readonly ProjectFile[]
  readonly assets: readonly DesktopAsset[]
  /** The open space shows nothing yet, or not what it holds now. */
  readonly isLoading: boolean
  /** Only the first files of the open space have been read. */
  readonly isPartial: boolean
  readonly projectError: string
  readonly isDirectoryMissing: boolean
}

/** What a window without an open space knows of one. */
export const NO_OPEN_SPACE = {
  activeProject: null,
  files: [],
  assets: [],
  isLoading: false,
  isPartial: false,
  projectError: '',
  isDirectoryMissing: false,
} as const satisfies Partial<AppState>

export const appStore = createStore<AppState>({
  status: null,
  updateState: null,
  isUpdateOpen: false,
  projects: [],
  projectsLoaded: false,
  isCreating: false,
  deleteTarget: null,
  returnProjectId: null,
  fileCounts: new Map(),
  scanJobs: new Map(),
  cardPictures: new Map(),
  imports: new Map(),
  shownScans: new Set(),
  openingProjectId: null,
  ...NO_OPEN_SPACE,
})

export function isOpenSpace(projectId: string): boolean {
  return appStore.getState().activeProject?.id === projectId
}

export function isBeingScanned(projectId: string): boolean {
  return appStore.getState().scanJobs.get(projectId)?.status === 'running'
}

/** Files are shown as soon as their content is known, and photos with a stamp before. */
export function showsFiles(): boolean {
  return appStore.getState().files.some((file) => file.contentHash ?? file.stamp)
}

export function setFileCount(projectId: string, count: number): void {
  appStore.setState(({ fileCounts }) =>
    fileCounts.get(projectId) === count ? {} : { fileCounts: new Map(fileCounts).set(projectId, count) },
  )
}

/** Shows or hides the scan of a space in its view. */
export function showScan(projectId: string, isShown: boolean): void {
  appStore.setState(({ shownScans }) => {
    if (shownScans.has(projectId) === isShown) return {}
    const shown = new Set(shownScans)
    if (isShown) shown.add(projectId)
    else shown.delete(projectId)
    return { shownScans: shown }
  })
}
