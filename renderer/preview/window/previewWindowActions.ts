import type { PreviewWindowOpenEvent } from '../../../contracts/application/windowRecords'
import { createElementActions, type ElementActions } from '../../canvascore/actions/elementActions'
import { desktopApi } from '../../shell/desktopApi'
import { followWindowState } from '../../shell/followWindowState'
import { type AppMessage, addMessage } from '../../shell/kit/MessageToasts'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import { previewStore } from '../previewStore'
import { previewWindowStore } from './previewWindowStore'
import { changeRecords, getElements, readSpace, showFirstFile } from './spaceFiles'

/** The window goes at the latest after this time, also when the preview had nothing to fade out. */
const LONGEST_EXIT = 240

/** A file that isn't shown by then no longer holds back its neighbours. */
const LONGEST_HEAD_START = 1500

let exit: ReturnType<typeof setTimeout> | undefined

export function createWindowActions(projectId: string): ElementActions {
  return createElementActions(projectId, { showMessage, changeRecords })
}

export function showMessage(text: string, tone: AppMessage['tone'] = 'info'): void {
  previewWindowStore.setState(({ messages }) => ({ messages: addMessage(messages, { text, tone }) }))
}

export function closeMessage(message: AppMessage): void {
  previewWindowStore.setState(({ messages }) => ({ messages: messages.filter((shown) => shown !== message) }))
}

/** Fills the window and keeps it up to date. Answers the function that ends this. */
export function startPreviewWindow(projectId: string, elementId: string): () => void {
  previewWindowStore.setState({ projectId, elementId })
  // Reading a large space would hold up the one picture that the user waits for.
  void showFirstFile().then(waitForContent).then(readSpace)
  void readSurroundings(projectId)
  const endings = [
    desktopApi.onPreviewAssetChanged((changedId) => {
      if (changedId === projectId) void readSpace()
    }),
    followWindowState((isFullScreen) => previewWindowStore.setState({ isFullScreen })),
    desktopApi.onPreviewCloseRequest(requestClose),
    desktopApi.onPreviewOpenRequest(openAgain),
  ]
  // Only now may the main process ask for something.
  desktopApi.setPreviewWindowReady().catch(() => {})
  return () => {
    clearTimeout(exit)
    for (const end of endings) end()
  }
}

/** Resolves when the file's content stands, or has failed, or takes its time. */
function waitForContent(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, LONGEST_HEAD_START)
    const stop = previewStore.subscribe(({ status }) => {
      if (status === 'loading') return
      stop()
      clearTimeout(timer)
      resolve()
    })
  })
}

async function readSurroundings(projectId: string): Promise<void> {
  const [projects, imageApps] = await Promise.all([
    desktopApi.listProjects().catch(() => []),
    desktopApi.listImageApps().catch(() => []),
  ])
  const sourceDirectory = projects.find(({ id }) => id === projectId)?.sourceDirectory || undefined
  previewWindowStore.setState({ sourceDirectory, imageApps })
}

/** The window has been brought back, for the same file or another one of its space. */
function openAgain({ projectId, elementId, generation }: PreviewWindowOpenEvent): void {
  if (projectId !== previewWindowStore.getState().projectId) return
  clearTimeout(exit)
  previewWindowStore.setState({ elementId, generation, isClosing: false, deleteTarget: null })
  void showFirstFile()
  void readSpace()
}

/** Lets the preview fade out, and then hides the window. */
export function requestClose(): void {
  if (previewWindowStore.getState().isClosing) return
  previewWindowStore.setState({ isClosing: true })
  exit = setTimeout(hideWindow, LONGEST_EXIT)
}

/** Called as soon as nothing of the preview can be seen any more. */
export function hideWindow(): void {
  const { isClosing, generation } = previewWindowStore.getState()
  if (!isClosing) return
  clearTimeout(exit)
  desktopApi.closePreviewWindow(generation).catch(() => {})
}

/** Moves the file in question to the trash, and shows the next one if it was still in view. */
export async function confirmDelete(actions: ElementActions): Promise<void> {
  const state = previewWindowStore.getState()
  const { deleteTarget, isDeleting, generation } = state
  if (!deleteTarget || isDeleting) return
  const elements = getElements(state)
  const index = elements.findIndex(({ id }) => id === deleteTarget.id)
  const next = elements[index + 1] ?? elements[index - 1]
  previewWindowStore.setState({ isDeleting: true })
  try {
    await actions.deleteSourceFile(deleteTarget)
    const now = previewWindowStore.getState()
    if (now.elementId === deleteTarget.id && now.generation === generation) {
      if (next) previewWindowStore.setState({ elementId: next.id })
      else requestClose()
    }
    if (now.deleteTarget === deleteTarget) previewWindowStore.setState({ deleteTarget: null })
    await desktopApi.notifyPreviewAssetChanged(state.projectId)
  } catch (error) {
    showMessage(readErrorText(error, t('移至回收站失败')), 'error')
  } finally {
    previewWindowStore.setState({ isDeleting: false })
  }
}
