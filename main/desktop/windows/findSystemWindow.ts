import type { ChildProcess } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { XDisplay } from './XDisplay'

/** A window as the system knows it, for what the engine cannot do with it. */
export interface SystemWindow {
  /** Takes it from the screen and the task bar, and answers how to bring it back. */
  withdraw(): Promise<() => Promise<void>>
}

/** How the engine titles a window of its extension until the page has a title, which takes it longer than this. */
const NEW_WINDOW_TITLE = /^_crx_/
const TRIES = 10
const PAUSE_MILLISECONDS = 10
/** A program has to start before it has a window. */
const PROGRAM_TRIES = 200
const PROGRAM_PAUSE_MILLISECONDS = 50

let display: Promise<XDisplay | null> | undefined
let lastSearch: Promise<unknown> = Promise.resolve()
const found = new Set<number>()

/**
 * To be called as soon as the engine has opened a window: answers that window, and gives it this title until its
 * page has one. Null where the system lets only the engine touch its windows: everywhere but on an X server.
 */
export function findNewSystemWindow(title: string): Promise<SystemWindow | null> {
  if (process.platform !== 'linux') return Promise.resolve(null)
  // Windows are listed in the order in which they came, and searches run in the same order.
  const search = lastSearch.then(() => findNewWindow(title))
  lastSearch = search
  return search
}

async function findNewWindow(title: string): Promise<SystemWindow | null> {
  display ??= XDisplay.open()
  const server = await display
  for (let tries = 0; server && tries < TRIES; tries += 1) {
    const id = await server.findWindow(
      '_NET_WM_NAME',
      (current, window) => NEW_WINDOW_TITLE.test(current.toString()) && !found.has(window),
    )
    if (id) {
      found.add(id)
      await server.setTitle(id, title)
      return { withdraw: () => server.withdrawWindow(id) }
    }
    await wait(PAUSE_MILLISECONDS)
  }
  return null
}

/** Keeps the window of a program that asks for us before ours that has the focus, which could else cover it. */
export async function keepBeforeActiveWindow(program: ChildProcess): Promise<void> {
  const server = await display
  let owner = 0
  for (let tries = 0; server && tries < PROGRAM_TRIES && program.exitCode === null; tries += 1) {
    const active = await server.getActiveWindow()
    // The first of ours: the user may go on elsewhere, and after another dialog the focus comes back a moment later.
    if (owner === 0 && found.has(active)) owner = active
    const window = await server.findWindow(
      '_NET_WM_PID',
      (id) => id.length >= 4 && id.readUInt32LE(0) === program.pid,
    )
    if (window && owner) server.setOwner(window, owner)
    if (window) return
    await wait(PROGRAM_PAUSE_MILLISECONDS)
  }
}
