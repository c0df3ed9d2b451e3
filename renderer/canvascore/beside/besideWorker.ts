import type { CanvasImageElement } from '../model/canvasElement'
import type { ShowFigureOrder } from './showFigure'
import type { ShowModelOrder } from './showModel'

/**
 * What is done with people's files where it holds up no page. Each task comes with the libraries that it needs, and only
 * when it is first asked for.
 */
const tasks = {
  showModel: async (order: ShowModelOrder) => (await import('./showModel')).showModel(order),
  showFigure: async (order: ShowFigureOrder) => (await import('./showFigure')).showFigure(order),
}
export type Tasks = typeof tasks

/** The file to draw from. */
export interface PreviewSource {
  readonly element: CanvasImageElement
  readonly address: string
}

export interface Order {
  readonly name: keyof Tasks
  readonly input: unknown
}

export type Outcome = { readonly answer: unknown } | { readonly failure: string }

self.onmessage = async ({ data: { name, input } }: MessageEvent<Order>) => {
  const outcome = await (tasks[name] as (input: unknown) => Promise<unknown>)(input).then(
    (answer): Outcome => ({ answer }),
    (error): Outcome => ({ failure: String(error) }),
  )
  self.postMessage(outcome)
}
