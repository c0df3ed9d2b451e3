import type { LocalProject } from '../../../contracts/spaces/spaceRecords'
import { flushActiveCanvasSave } from '../../canvascore/projection/canvasSaveSlot'
import { isDesktopFileProjectionPrepared } from '../../canvascore/projection/prepareDesktopFileElements'
import { appStore, isOpenSpace, NO_OPEN_SPACE, setFileCount, showScan } from '../appStore'
import { type LoadOutcome, loadProjectData, overtakeLoads } from '../data/loadProjectData'
import {
  abortOtherReads,
  getCachedData,
  getFreshInitialFiles,
  isFresh,
  PROJECT_INITIAL_FILES_LIMIT,
  type ProjectDataSnapshot,
  requestProjectInitialFiles,
} from '../data/spaceSnapshots'
import { showError } from '../messages/showMessage'
import { checkDirectory, hasBeenScanned, startScan } from '../scanning/startScan'

let latestRequest = 0

/** The window goes somewhere else: openings that are under way change nothing any more. */
export function beginOpening(): () => boolean {
  latestRequest += 1
  const request = latestRequest
  overtakeLoads()
  return () => request === latestRequest
}

type FirstFiles = Pick<ProjectDataSnapshot, 'files' | 'assets' | 'fileCount'>

/** Opens a space with what is known of it, and brings it up to date once that has been painted. */
export async function openProject(project: LocalProject): Promise<void> {
  const { id } = project
  const isLatest = beginOpening()
  abortOtherReads(id)
  const isFromHome = appStore.getState().activeProject === null
  appStore.setState({ openingProjectId: id })

  const cached = getCachedData(id)
  const isPrepared = cached !== undefined && isDesktopFileProjectionPrepared(id, cached.files, cached.assets)
  // Projecting a whole large space now would hold up the page.
  let first: FirstFiles | undefined =
    cached && (isPrepared ? cached : { ...cached, files: cached.files.slice(0, PROJECT_INITIAL_FILES_LIMIT) })
  const show = (first: FirstFiles, isCountKnown = true) => {
    if (isCountKnown && first.fileCount === 0 && !hasBeenScanned(id)) showScan(id, true)
    setFileCount(id, first.fileCount)
    const isPartial = !isPrepared && first.files.length < first.fileCount
    appStore.setState({
      ...NO_OPEN_SPACE,
      openingProjectId: null,
      activeProject: project,
      files: first.files,
      assets: first.assets,
      isLoading: isPartial || (!isPrepared && first.files.length === 0),
      isPartial,
    })
  }

  if (isFromHome) {
    const initial = getFreshInitialFiles(id)
    const known = first ?? (initial && { ...initial, assets: [] })
    const fileCount = appStore.getState().fileCounts.get(id) ?? 0
    show(known ?? { files: [], assets: [], fileCount }, known !== undefined)
  }
  if (!first) {
    try {
      first = { ...(await requestProjectInitialFiles(id)), assets: [] }
    } catch {
      if (!isLatest()) return
      if (isOpenSpace(id)) appStore.setState(NO_OPEN_SPACE)
      stayAfterError()
      return
    }
    if (!isLatest()) return
    if (isFromHome) show(first)
  }
  if (!isFromHome) show(first)

  let outcome: LoadOutcome = 'applied'
  if (!isPrepared || !isFresh(cached)) {
    await waitForPaint()
    if (!isLatest()) return
    outcome = await loadProjectData(id, { showLoading: false })
  }
  if (!isLatest() || !isOpenSpace(id)) return
  if (outcome === 'failed' && isPrepared) {
    appStore.setState(NO_OPEN_SPACE)
    stayAfterError()
    return
  }
  if (outcome !== 'failed') void startScan(id)
  void checkDirectory(id)
}

export function openProjectById(projectId: string): void {
  const project = appStore.getState().projects.find(({ id }) => id === projectId)
  if (project) void openProject(project)
}

/** Back to the home screen. */
export async function closeProject(): Promise<void> {
  const isLatest = beginOpening()
  appStore.setState({ openingProjectId: null })
  if (!(await flushActiveCanvasSave())) showError('画布保存失败，最近的修改可能未保存')
  if (isLatest()) appStore.setState(NO_OPEN_SPACE)
}

/** The window stays at home, or in the space from which the other one was to be opened. */
export function stopOpening(): void {
  beginOpening()
  appStore.setState({ openingProjectId: null })
  const { activeProject } = appStore.getState()
  // Its own reading had given way.
  if (activeProject) void loadProjectData(activeProject.id, { showLoading: false })
}

function stayAfterError(): void {
  showError('空间内容读取失败，请确认目录仍在原位置')
  stopOpening()
}

function waitForPaint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 0)))
}
