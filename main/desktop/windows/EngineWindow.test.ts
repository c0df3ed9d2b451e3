import { expect, test } from 'vitest'
import { EngineWindow, type WindowHost } from './EngineWindow'

test('a window that is told to be maximised only after it has grown keeps its normal size', async () => {
  const control = {
    workArea: { x: 0, y: 0, width: 1920, height: 1080 },
    open: async () => 1,
    readState: async () => 'maximized',
  }
  const host = { control, admitPage: async () => {} } as unknown as WindowHost
  const window = new EngineWindow(1, { width: 1400, height: 900 }, host)
  void window.page.load()
  window.hearReport({ state: 'normal', x: 0, y: 24, width: 1920, height: 1056 })
  await new Promise<void>((resolve) => window.once('maximized', resolve))
  expect(window.getNormalBounds()).toMatchObject({ width: 1400, height: 900 })
})
