import { expect, test } from 'vitest'
import { getFileManagerScrollbarMetrics } from './scrollbarMetrics'
import { createFileManagerWheelMotion } from './wheelMotion'

function makeWheel({ reducedMotion = false } = {}) {
  let time = 0
  let waiting: ((time: number) => void) | undefined
  const state = { scrollTop: 500, scrollHeight: 10_000, clientHeight: 1000 }
  const motion = createFileManagerWheelMotion({
    getMetrics: () => state,
    scrollTo: (top) => {
      state.scrollTop = top
    },
    requestFrame: (callback) => {
      waiting = callback
      return 1
    },
    cancelFrame: () => {
      waiting = undefined
    },
    now: () => time,
    reducedMotion: () => reducedMotion,
  })
  const run = (milliseconds: number) => {
    for (const end = time + milliseconds; time < end; ) {
      time += 10
      const callback = waiting
      waiting = undefined
      callback?.(time)
    }
  }
  return { state, motion, run }
}

test('turns in one direction add up, and a reversal starts from where the view is', () => {
  const { state, motion, run } = makeWheel()
  motion.add(100)
  run(20)
  motion.add(100)
  motion.add(100)
  run(100)
  expect(state.scrollTop).toBe(800)

  motion.add(300)
  run(30)
  const reached = state.scrollTop
  expect(reached).toBeGreaterThan(800)
  motion.add(-100)
  run(100)
  expect(state.scrollTop).toBeCloseTo(reached - 100)

  motion.add(-5000)
  run(100)
  expect(state.scrollTop).toBe(0)
})

test('with reduced motion the view jumps', () => {
  const { state, motion } = makeWheel({ reducedMotion: true })
  motion.add(100)
  expect(state.scrollTop).toBe(600)
})

test.each([
  ['barely taller than its window', 1001, 0, 500, { scrollable: false, thumbHeight: 500 }],
  ['very long', 20_000, 0, 500, { scrollable: true, thumbHeight: 32, thumbOffset: 0 }],
  ['at its end', 2000, 1000, 500, { thumbHeight: 250, thumbOffset: 250, maxThumbOffset: 250 }],
])('the scrollbar of a list that is %s', (_, scrollHeight, scrollTop, track, expected) => {
  const metrics = getFileManagerScrollbarMetrics({ scrollTop, scrollHeight, clientHeight: 1000 }, track)
  expect(metrics).toMatchObject(expected)
})
