import type { ProjectSpaceVersion } from '../../contracts/spaces/spaceVersionRecords'
import { readSidebarOpen, readSidebarWidth } from '../canvascore/sidebar/sidebarWidth'
import { createStore } from '../shell/store/createStore'
import type { SavedCanvasView } from './dialogs/savedViews'

export type WorkspaceMenuName = 'layout' | 'group' | 'sort' | 'views' | 'zoom' | 'align'

/** What the board's room remembers beside the board itself. The functions that change it lie with their subjects. */
export interface WorkspaceState {
  /** The space that the board shows. */
  readonly projectId: string | null
  readonly sidebarOpen: boolean
  /** Pixels. */
  readonly sidebarWidth: number
  readonly sidebarResizing: boolean
  /** Of the menus of the toolbar and of the bar for chosen images. */
  readonly openMenu: WorkspaceMenuName | null
  readonly isMinimapOpen: boolean
  /** The text in the sidebar's search field. */
  readonly structureQuery: string

  /** Elements that the eye buttons of the sidebar have put away. */
  readonly hiddenElementIds: ReadonlySet<string>

  /** Images whose files are being moved to another folder. */
  readonly movingIds: ReadonlySet<string>
  /** The images about which the user is asked whether they may leave the board. */
  readonly pendingDeleteSelectionIds: readonly string[]
  readonly clearConfirmOpen: boolean
  /** The connector whose meaning is asked for. */
  readonly relationChooserEdgeId: string | null
  readonly savedViews: readonly SavedCanvasView[]

  /** The image whose latest comment is shown. */
  readonly commentPreviewElementId: string | null
  /** The pile of versions whose members are shown. */
  readonly stackPreviewId: string | null

  readonly spaceHistoryOpen: boolean
  /** The kept states of the space, the newest first. */
  readonly spaceVersions: readonly ProjectSpaceVersion[]
  readonly spaceVersionsLoading: boolean
  readonly spaceVersionSaving: boolean
  readonly restoringSpaceVersionId: string | null
  /** The kept state about which the user is asked. */
  readonly pendingRestoreSpaceVersion: ProjectSpaceVersion | null
}

/** What belongs to one space, and is forgotten when another one opens. */
const FIRST_SPACE_STATE = {
  structureQuery: '',
  hiddenElementIds: new Set<string>(),
  movingIds: new Set<string>(),
  pendingDeleteSelectionIds: [],
  clearConfirmOpen: false,
  relationChooserEdgeId: null,
  savedViews: [],
  commentPreviewElementId: null,
  stackPreviewId: null,
  spaceHistoryOpen: false,
  spaceVersions: [],
  spaceVersionsLoading: false,
  spaceVersionSaving: false,
  restoringSpaceVersionId: null,
  pendingRestoreSpaceVersion: null,
} satisfies Partial<WorkspaceState>

export const workspaceStore = createStore<WorkspaceState>({
  ...FIRST_SPACE_STATE,
  projectId: null,
  sidebarOpen: readSidebarOpen(),
  sidebarWidth: readSidebarWidth(),
  sidebarResizing: false,
  openMenu: null,
  isMinimapOpen: false,
})

/** Begins afresh with a space. The sidebar stays as it is. */
export function resetForSpace(projectId: string): void {
  workspaceStore.setState({ ...FIRST_SPACE_STATE, projectId })
}

export function leaveSpace(): void {
  workspaceStore.setState({ ...FIRST_SPACE_STATE, projectId: null })
}

/** Whether what an answer is about is still on the screen. */
export function isOpenSpace(projectId: string): boolean {
  return workspaceStore.getState().projectId === projectId
}
