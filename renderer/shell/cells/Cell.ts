import type { CellEnd } from '../../../contracts/application/cellRecords'
import { CELL_PATH } from '../../../contracts/wire/loadableAddress'
import { desktopApi } from '../desktopApi'
import { readUserPreferences, subscribeUserPreferences } from '../preferences/userPreferences'
import { CELL_GREETING, type CellInput, type CellOutput } from './cellMessages'

export interface CellOrder {
  /** One of those in `cellPrograms`. */
  readonly program: string
  readonly input: unknown
  /** The file that it may load. */
  readonly address: string
  /** Names of files that belong to it, beside those that it names itself. */
  readonly companions?: readonly string[]
  /** Milliseconds of work in which it has to answer. */
  readonly mostWork: number
  readonly transfer?: Transferable[]
}

/** Why a cell has ended before its answer. */
export class CellFailure extends Error {
  constructor(readonly reason: CellEnd['reason']) {
    super(`The cell has ended: ${reason}.`)
  }
}

/** In milliseconds, on a busy computer. */
const LONGEST_OPENING = 20_000

/** A seen cell that hasn't answered at the last of these calls hangs, and hears no keys either. */
const MOST_CALLS = 10
const CALL_MILLISECONDS = 1000
/** So many messages within a second come from nobody's hand, and hold up the page. */
const MOST_MESSAGES = 500
/** In which any honest message is unpacked, in milliseconds: on a busy computer, the page may have to wait for its turn. */
const LONGEST_READING = 500

const open = new Map<string, Cell>()
desktopApi?.onCellEnd(({ cell, reason }) => open.get(cell)?.end(new CellFailure(reason)))

/**
 * A frame in a process of its own, in which a stranger's file is read and drawn: whatever that does, this page only
 * hears that the cell has ended. Whoever opens one closes it, also after its end.
 */
export class Cell {
  readonly frame = document.createElement('iframe')
  /** Called once, with the reason, when it ends without being closed. Nothing in it answers from then on. */
  onEnd: (failure: CellFailure) => void = () => {}
  /** Hears what its program sends. */
  onMessage: (message: unknown) => void = () => {}
  private name = ''
  private readonly port: Promise<MessagePort>
  private readonly stopListening: () => void
  private settle: { resolve(answer: unknown): void; reject(error: Error): void } | undefined
  private calling: ReturnType<typeof setInterval> | undefined
  private unanswered = 0
  private hasLostFocus = false
  private messages = 0
  private countedSince = 0
  private hasEnded = false
  private fail: (failure: Error) => void = () => {}
  private readonly ended = new Promise<never>((_, reject) => {
    this.fail = reject
  })

  /** Moved to another place later, the frame would lose all that is in it. */
  constructor(
    place: HTMLElement,
    private readonly path = CELL_PATH,
  ) {
    this.frame.sandbox.add('allow-scripts')
    // What is written elsewhere stays there.
    this.frame.allow = "focus-without-user-activation 'none'"
    place.append(this.frame)
    this.port = this.start()
    for (const promise of [this.port, this.ended]) promise.catch(() => {})
    this.stopListening = subscribeUserPreferences(() => {
      this.port.then((port) => this.tellPreferences(port)).catch(() => {})
    })
  }

  /** Runs one program, and answers what that does. It may go on afterwards, until the next one or the end. */
  async run(order: CellOrder): Promise<unknown> {
    const { program, input, address, companions = [], mostWork, transfer = [] } = order
    const port = await Promise.race([this.port, this.ended])
    const { name: cell } = this
    await desktopApi.setCellFile({ cell, address, companions: [...companions], mostWork })
    const answer = new Promise((resolve, reject) => {
      this.settle = { resolve, reject }
    })
    port.postMessage({ kind: 'order', program, input } satisfies CellInput, transfer)
    return Promise.race([answer, this.ended])
  }

  /** After the answer: the program keeps its file and has no more to hurry, or the file is taken away. */
  rest(file: Pick<CellOrder, 'address' | 'companions'> | null): void {
    const { address = null, companions = [] } = file ?? {}
    const order = { cell: this.name, address, companions: [...companions], mostWork: null }
    // It fails only when the application ends.
    desktopApi.setCellFile(order).catch(() => {})
    if (file) this.calling ??= setInterval(() => this.call(), CALL_MILLISECONDS)
  }

  /** Tells its program something. */
  send(message: unknown, transfer: Transferable[] = []): void {
    const post = (port: MessagePort) =>
      port.postMessage({ kind: 'message', message } satisfies CellInput, transfer)
    this.port.then(post, () => {})
  }

  close(): void {
    this.end(new Error('The cell was closed.'))
    this.stopListening()
    this.frame.remove()
  }

  end(failure: Error): void {
    if (this.hasEnded) return
    this.hasEnded = true
    open.delete(this.name)
    clearInterval(this.calling)
    this.fail(failure)
    this.port.then((port) => port.close()).catch(() => {})
    if (failure instanceof CellFailure) this.onEnd(failure)
    if (this.name) desktopApi.closeCell(this.name).catch(() => {})
  }

  private async start(): Promise<MessagePort> {
    this.name = await desktopApi.openCell()
    if (this.hasEnded) {
      await desktopApi.closeCell(this.name)
      return this.ended
    }
    open.set(this.name, this)
    const port = await this.load()
    port.onmessage = (event) => this.hear(event)
    this.tellPreferences(port)
    return port
  }

  private load(): Promise<MessagePort> {
    return new Promise((resolve) => {
      const greet = ({ source, data, ports: [port] }: MessageEvent) => {
        if (source !== this.frame.contentWindow || data !== CELL_GREETING || !port) return
        finish()
        resolve(port)
      }
      const limit = setTimeout(() => {
        finish()
        this.end(new CellFailure('lost'))
      }, LONGEST_OPENING)
      const finish = () => {
        clearTimeout(limit)
        removeEventListener('message', greet)
      }
      addEventListener('message', greet)
      this.frame.src = `http://${this.name}.localhost${this.path}`
    })
  }

  private call(): void {
    this.unanswered += 1
    if (this.unanswered > MOST_CALLS) this.end(new CellFailure('too-slow'))
    // It would keep all keys from the page.
    if (this.unanswered > 1 && document.activeElement === this.frame) {
      this.hasLostFocus = true
      this.frame.blur()
    }
    this.port.then((port) => port.postMessage({ kind: 'call' } satisfies CellInput)).catch(() => {})
  }

  private hear(event: MessageEvent<CellOutput | null>): void {
    if (this.hasEnded) return
    const start = performance.now()
    // Only now is it unpacked.
    const output = event.data
    const now = performance.now()
    if (now > this.countedSince + 1000) {
      this.countedSince = now
      this.messages = 0
    }
    this.messages += 1
    if (this.messages > MOST_MESSAGES || now > start + LONGEST_READING) {
      this.end(new CellFailure('too-slow'))
      return
    }
    this.unanswered = 0
    if (this.hasLostFocus && document.activeElement === document.body) this.frame.focus()
    this.hasLostFocus = false
    if (!output) return
    if (output.kind === 'message') this.onMessage(output.message)
    if (output.kind === 'answer') this.settle?.resolve(output.answer)
    if (output.kind === 'failure') this.settle?.reject(new Error(output.text))
  }

  private tellPreferences(port: MessagePort): void {
    const { theme, language } = readUserPreferences()
    port.postMessage({ kind: 'preferences', text: JSON.stringify({ theme, language }) } satisfies CellInput)
  }
}
