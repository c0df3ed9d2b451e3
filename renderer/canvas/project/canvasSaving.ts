import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { SaveCanvas } from '../../canvascore/projection/canvasSaveSlot'
import { desktopApi } from '../../shell/desktopApi'
import { canvasDocument } from '../document/canvasDocument'
import { type Board, forgetWrittenTexts, readBoard, writeBoard } from './writeBoard'

/** After the last change. */
const SAVE_DELAY = 700

export interface CanvasSaving {
  /** Saves at once, behind the saves that are under way. Answers false when that failed. */
  save: SaveCanvas
  /** While a scan runs, what it changes waits for its end. */
  setScanning(isScanning: boolean): void
  /** Saves what is left to save. */
  end(): void
}

/**
 * Saves a space's board from now on, a moment after each change. What is on it now counts as saved. Every opening lays the
 * board out anew, so mere moves of elements or camera wait for the next change.
 */
export function saveCanvasOf(projectId: string, tellFailure: () => void): CanvasSaving {
  let saved = readBoard()
  let queue = Promise.resolve(true)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isScanning = false
  let isFailureTold = false
  /** Number of elements with which the board was too long to be stored. */
  let tooMany = Number.POSITIVE_INFINITY

  const write = async (board: Board, withPlaces: boolean): Promise<boolean> => {
    const isSame = withPlaces ? isSameBoard(board, saved) : holdsTheSame(board, saved)
    if (isSame || board.elements.length >= tooMany) return true
    const payload = await writeBoard(board)
    tooMany = payload === undefined ? board.elements.length : Number.POSITIVE_INFINITY
    const isSaved = payload !== undefined && (await storePayload(projectId, payload))
    if (isSaved) saved = board
    else if (!isFailureTold) tellFailure()
    isFailureTold = !isSaved
    // A board that can never be stored holds up nobody who wants to leave it.
    return isSaved || payload === undefined
  }
  const save: SaveCanvas = ({ withPlaces = false } = {}) => {
    clearTimeout(timer)
    const board = readBoard()
    queue = queue.then(() => write(board, withPlaces))
    return queue
  }
  const saveSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(save, SAVE_DELAY)
  }
  const unfollow = canvasDocument.subscribe((now, before) => {
    if (isScanning && now.files !== before.files) return
    if (!holdsTheSame(now, before)) saveSoon()
  })
  return {
    save,
    setScanning(isRunning) {
      if (isScanning && !isRunning) saveSoon()
      isScanning = isRunning
    },
    end() {
      unfollow()
      void save().then(forgetWrittenTexts)
    },
  }
}

type Content = Pick<Board, 'elements' | 'edges'>

/** Whether at most the places differ. */
function holdsTheSame(one: Content, other: Content): boolean {
  if (one.edges !== other.edges || one.elements.length !== other.elements.length) return false
  return (
    one.elements === other.elements ||
    one.elements.every((element, index) => isMoved(element, other.elements[index]))
  )
}

function isMoved(now: CanvasElement, before: CanvasElement | undefined): boolean {
  if (now === before) return true
  return now.kind === 'image' && before?.kind === 'image' && now.asset === before.asset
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
