import { readProjectAssetPages, readProjectFilePages } from '../../../contracts/spaces/readProjectPages'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { createDesktopFileElements } from '../../canvascore/projection/createDesktopFileElements'
import { prepareDesktopFileElements } from '../../canvascore/projection/prepareDesktopFileElements'
import {
  applyRecordChange,
  type RecordChange,
  type SpaceRecords,
} from '../../canvascore/projection/recordChange'
import { desktopApi } from '../../shell/desktopApi'
import { previewStore } from '../previewStore'
import { previewWindowStore } from './previewWindowStore'

/** What changed while a read was under way, and may be missing from it. */
let missedChanges: RecordChange[] = []
let isReading = false
let isOutdated = false
/** Of the library, when the last read began; none once anything has been entered into it since. */
let readWriteCount: number | undefined

/** From the user's wish to close until the window is opened for another file. */
export function isClosing(): boolean {
  return previewStore.getState().elementId === null
}

/** The space's files, in the order of their paths. */
export function getElements({ projectId, files, assets }: ReturnType<typeof previewWindowStore.getState>) {
  return createDesktopFileElements(projectId, files, assets, { layout: false, includeUnpreviewed: true })
}

/** Shows the wanted file as soon as it is known: reading a large space takes longer than its picture. */
export async function showFirstFile(): Promise<void> {
  const { projectId } = previewWindowStore.getState()
  const { elementId } = previewStore.getState()
  if (elementId === null) return
  const read = desktopApi.getProjectFile({ projectId, fileId: elementId.replace('file_', '') })
  const { file, asset } = await read.catch(() => ({ file: null, asset: null }))
  const isKnown = getElements(previewWindowStore.getState()).some(({ id }) => id === elementId)
  if (!file || isKnown || previewStore.getState().elementId !== elementId) return
  previewWindowStore.setState({ files: [file], assets: asset ? [asset] : [], isLoading: false })
}

/** Reads the space again. Wishes that come meanwhile, or while nobody sees the window, become one further read. */
export async function readSpace(): Promise<void> {
  isOutdated = true
  if (isReading) return
  isReading = true
  while (isOutdated && !isClosing()) {
    isOutdated = false
    await readOnce()
  }
  isReading = false
}

/** After a scan, most of which find nothing new. */
export async function readChangedSpace(): Promise<void> {
  const { projectId } = previewWindowStore.getState()
  const summary = await desktopApi.getProjectIndexSummary(projectId).catch(() => undefined)
  if (!summary || summary.writeCount !== readWriteCount) void readSpace()
}

async function readOnce(): Promise<void> {
  const { projectId } = previewWindowStore.getState()
  missedChanges = []
  readWriteCount = undefined
  report('window.data.load.start', { projectId })
  try {
    const [{ writeCount }, files, assets] = await Promise.all([
      // Asked first: what is written from then on may be missing in the lists.
      desktopApi.getProjectIndexSummary(projectId),
      readProjectFilePages(projectId, desktopApi.listProjectFilePage),
      readProjectAssetPages(projectId, desktopApi.listProjectAssetPage),
    ])
    await show(() => missedChanges.reduce(applyRecordChange, { files, assets }))
    if (missedChanges.length === 0) readWriteCount = writeCount
    previewWindowStore.setState({ error: '' })
    report('window.data.load.success', { projectId, fileCount: files.length, assetCount: assets.length })
  } catch (error) {
    report('window.data.load.failed', { projectId, error: String((error as Error)?.message ?? error) })
    previewWindowStore.setState({ error: '图片读取失败，请重新打开预览' })
  }
  previewWindowStore.setState({ isLoading: false })
}

/** Brings what was done in this window into its lists, without a read. */
export async function changeRecords(_projectId: string, change: RecordChange): Promise<void> {
  missedChanges.push(change)
  await show(() => applyRecordChange(previewWindowStore.getState(), change))
  readWriteCount = undefined
}

/** Projects the records without holding up the page, anew when others came meanwhile. */
async function show(readRecords: () => SpaceRecords): Promise<void> {
  while (true) {
    const { projectId, files, assets } = previewWindowStore.getState()
    const changeCount = missedChanges.length
    const records = readRecords()
    await prepareDesktopFileElements(projectId, records.files, records.assets)
    const state = previewWindowStore.getState()
    if (state.files !== files || state.assets !== assets || missedChanges.length !== changeCount) continue
    previewWindowStore.setState({ files: records.files, assets: records.assets })
    return
  }
}

/** The main process copies these lines into its log. */
function report(event: string, details: object): void {
  console.info(`[preview-diagnostic] ${JSON.stringify({ event, ...details })}`)
}

export function reportShownElement({ id, previewSrc, src }: CanvasImageElement): void {
  report('window.element.active', { elementId: id, source: previewSrc || src, fallbackSource: src })
}
