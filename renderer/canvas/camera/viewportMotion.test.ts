import { beforeEach, expect, test, vi } from 'vitest'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasScaleTarget } from './getCanvasScaleTarget'
import {
  animateViewport,
  cancelViewportMotion,
  canvasCamera,
  getCurrentViewport,
  queueViewportDirect,
  setViewportImmediate,
} from './viewportMotion'

const at = (x: number, scale = 1) => ({ x, y: 0, scale })
const read = () => canvasCamera.getState().live

let frames: (() => void)[] = []
vi.stubGlobal('requestAnimationFrame', (frame: () => void) => frames.push(frame))
vi.stubGlobal('matchMedia', () => ({ matches: false }))
vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })

/** Lets time pass until the next frame, and draws it. */
function runFrame(time = 0) {
  vi.advanceTimersByTime(time)
  const present = frames
  frames = []
  for (const frame of present) frame()
}

beforeEach(() => {
  setViewportImmediate(at(0))
  runFrame()
})

test('of several moves between two frames the last is shown, and the next step of a gesture starts there', () => {
  for (const x of [1, 2, 3]) queueViewportDirect(at(x))
  expect([read(), getCurrentViewport()]).toEqual([at(0), at(3)])
  runFrame()
  expect(read()).toEqual(at(3))
})

test('a tween slows down towards its end, and stays where it is stopped', () => {
  animateViewport(at(800), 200)
  runFrame(100)
  expect(read()).toEqual(at(700))
  animateViewport(({ x, scale }) => at(x + 80, scale), 200)
  runFrame(100)
  cancelViewportMotion()
  runFrame(500)
  expect(read()).toEqual(at(770))
})

test('stopping a tween still shows a move that waits for its frame', () => {
  animateViewport(at(800), 200)
  queueViewportDirect(at(5))
  cancelViewportMotion()
  expect(read()).toEqual(at(5))
})

test('other pictures are asked for before the view leaves what is drawn', () => {
  setViewportImmediate(at(-100))
  expect(canvasCamera.getState().rendered).toEqual(at(0))
  setViewportImmediate(at(-300))
  expect(canvasCamera.getState().rendered).toEqual(at(-300))
  setViewportImmediate(at(-300, 1.1))
  expect(canvasCamera.getState()).toMatchObject({ rendered: at(-300), isScaling: true })
  vi.runAllTimers()
  expect(canvasCamera.getState()).toMatchObject({
    rendered: at(-300, 1.1),
    isScaling: false,
    isMoving: false,
  })
})

const image = (id: string, x: number) =>
  ({ id, kind: 'image', x, y: 0, width: 100, height: 100 }) as CanvasImageElement
const elements = [image('left', 0), image('middle', 400), image('far', 5000)]

test.each([
  ['the picture nearest to the middle', undefined, { anchor: { x: 450, y: 50 } }],
  ['the chosen one', 'left', { anchor: { x: 50, y: 50 } }],
  [
    'the chosen one, which comes into the middle',
    'far',
    { anchor: { x: 500, y: 300 }, focusWorld: { x: 5050, y: 50 } },
  ],
])('the board is enlarged about %s', (_, chosenId, expected) => {
  expect(getCanvasScaleTarget(at(0), { width: 1000, height: 600 }, elements, chosenId)).toEqual(expected)
})
