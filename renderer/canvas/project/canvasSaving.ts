import type { CanvasAsset, CanvasElement } from '../../canvascore/model/canvasElement'
import { type CanvasProjectExport, createCanvasProjectPayload } from '../../canvascore/model/canvasExport'
import { runInSlices } from '../../canvascore/runInSlices'
import { desktopApi } from '../../shell/desktopApi'
import { canvasCamera } from '../camera/viewportMotion'
import { canvasDocument } from '../document/canvasDocument'

/** After the last change. */
const SAVE_DELAY = 700
/** The most characters that can be stored of a board. */
const MOST_CHARACTERS = 50_000_000
/** Elements between two looks at the clock. */
const STEP_ELEMENTS = 128

export type Board = Pick<CanvasProjectExport, 'elements' | 'edges' | 'viewport'>

export interface CanvasSaving {
  /** Saves at once, behind the saves that are under way. Answers false when that failed. */
  save(): Promise<boolean>
  /** While a scan runs, what it changes waits for its end. */
  setScanning(isScanning: boolean): void
  end(): void
}

/** Saves a space's board from now on, a moment after each change. What is on it now counts as saved. */
export function saveCanvasOf(projectId: string, tellFailure: () => void): CanvasSaving {
  let saved = readBoard()
  let queue = Promise.resolve(true)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isScanning = false
  let isFailureTold = false
  /** Number of elements with which the board was too long to be stored. */
  let tooMany = Number.POSITIVE_INFINITY

  const write = async (board: Board): Promise<boolean> => {
    if (isSameBoard(board, saved) || board.elements.length >= tooMany) return true
    const payload = await writeBoard(board)
    tooMany = payload === undefined ? board.elements.length : Number.POSITIVE_INFINITY
    const isSaved = payload !== undefined && (await storePayload(projectId, payload))
    if (isSaved) saved = board
    else if (!isFailureTold) tellFailure()
    isFailureTold = !isSaved
    // A board that can never be stored holds up nobody who wants to leave it.
    return isSaved || payload === undefined
  }
  const save = () => {
    clearTimeout(timer)
    const board = readBoard()
    queue = queue.then(() => write(board))
    return queue
  }
  const saveSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(save, SAVE_DELAY)
  }
  // Where the camera stands is saved with the next change, or when the board is left.
  const unfollow = canvasDocument.subscribe((now, before) => {
    if (now.elements === before.elements && now.edges === before.edges) return
    if (!isScanning || now.files === before.files) saveSoon()
  })
  return {
    save,
    setScanning(isRunning) {
      if (isScanning && !isRunning) saveSoon()
      isScanning = isRunning
    },
    end() {
      clearTimeout(timer)
      unfollow()
    },
  }
}

function readBoard(): Board {
  const { elements, edges } = canvasDocument.getState()
  return { elements, edges, viewport: canvasCamera.getState().live }
}

function isSameBoard(one: Board, other: Board): boolean {
  return one.elements === other.elements && one.edges === other.edges && one.viewport === other.viewport
}

async function storePayload(projectId: string, payload: string): Promise<boolean> {
  try {
    await desktopApi.saveProjectCanvas(projectId, payload)
    return true
  } catch {
    return false
  }
}

/** The board as JSON text, nothing when it is too long to be stored. */
export function writeBoard(board = readBoard()): Promise<string | undefined> {
  return runInSlices(writeSteps(board))
}

/** The longest part of an element, which changes least. */
let assetTexts = new WeakMap<CanvasAsset, string>()

function* writeSteps({ elements, ...rest }: Board): Generator<void, string | undefined> {
  const frame = JSON.stringify(createCanvasProjectPayload({ ...rest, elements: [] }))
  const start = frame.indexOf('"elements":[') + '"elements":['.length
  const texts: string[] = []
  let length = frame.length
  for (const element of elements) {
    const text = writeElement(element)
    length += text.length + 1
    if (length > MOST_CHARACTERS) {
      assetTexts = new WeakMap()
      return undefined
    }
    texts.push(text)
    if (texts.length % STEP_ELEMENTS === 0) yield
  }
  return frame.slice(0, start) + texts.join(',') + frame.slice(start)
}

function writeElement(element: CanvasElement): string {
  if (element.kind === 'group') return JSON.stringify(element)
  const { asset, ...box } = element
  let text = assetTexts.get(asset)
  if (text === undefined) {
    text = JSON.stringify(asset)
    assetTexts.set(asset, text)
  }
  return `${JSON.stringify(box).slice(0, -1)},"asset":${text}}`
}
