import { expect, test } from 'vitest'
import { getThrownIndex, getTrackOffset, measureCarousel, WheelSteps } from './carouselMotion'

test('exactly one card is in view, and the track stops at a card', () => {
  const geometry = measureCarousel(600, 360)
  expect(geometry).toEqual({ cardWidth: 460, cardHeight: 270, step: 360 })
  expect(getTrackOffset(geometry, 0)).toBe(45)
  expect(getTrackOffset(geometry, 2)).toBe(45 - 720)
  expect(getThrownIndex(geometry, -100, 0, 2)).toBe(0)
  expect(getThrownIndex(geometry, -100, -1000, 2)).toBe(1)
  expect(getThrownIndex(geometry, -700, -9000, 2)).toBe(2)
})

test('small turns of the wheel add up to a step, then it rests', () => {
  const wheel = new WheelSteps()
  expect([1, 2, 3, 4].map((time) => wheel.turn(15, 0, 2, time))).toEqual([0, 0, 0, 1])
  expect(wheel.turn(500, 1, 2, 300)).toBe(0)
  expect(wheel.turn(500, 1, 2, 500)).toBe(1)
  expect(wheel.turn(15, 2, 2, 1000)).toBeNull()
})
