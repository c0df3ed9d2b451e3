import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type KitPage, startKitPage } from './startKitPage'

declare const scrolling: typeof import('../../renderer/filemanager/scrolling/scrollRoot')
declare const files: HTMLElement
declare global {
  /** What the collections of the scroller were asked and have done, in order. */
  var steps: string[]
  var leave: (() => void)[]
}

const scrollRoot = new URL('../../renderer/filemanager/scrolling/scrollRoot.ts', import.meta.url).pathname
/** Long files, among them a box that scrolls by itself. */
const samplePage = `<div id="files" style="position: fixed; inset: 0; z-index: 9; overflow: auto; background: #444">
  <div style="height: 5000px">
    <div id="nested" style="width: 200px; height: 200px; overflow: auto"><div style="height: 900px"></div></div>
  </div>
</div>`

let kit: KitPage
let page: Page

beforeAll(async () => {
  kit = await startKitPage()
  page = kit.page
})
afterAll(() => kit?.stop())
beforeEach(async () => {
  await page.goto(kit.address)
  await page.getByRole('main').waitFor()
  await page.evaluate((html) => document.body.insertAdjacentHTML('beforeend', html), samplePage)
  const content = `import * as scrolling from '/@fs${scrollRoot}'; Object.assign(window, { scrolling })`
  await page.addScriptTag({ type: 'module', content })
  await page.waitForFunction(() => 'scrolling' in window)
})

const readTop = () => page.evaluate(() => files.scrollTop)

test('all collections look at a new position before any is drawn, and all are drawn before the page is', async () => {
  const drawn = await page.evaluate(() => {
    steps = []
    const join = (name: string) =>
      scrolling.subscribeFileManagerScroll(files, () => {
        steps.push(`ask ${name}`)
        return () => steps.push(`draw ${name}`)
      })
    leave = [join('first'), join('second')]
    scrolling.setFileManagerScrollTop(files, 1000)
    return steps.splice(0)
  })
  expect(drawn).toEqual(['ask first', 'ask second', 'draw first', 'draw second'])

  // The browser tells of the same move once more.
  await expect.poll(() => page.evaluate(() => steps)).toEqual(drawn)
  const left = await page.evaluate(async () => {
    for (const end of leave) end()
    steps = []
    files.scrollTop = 0
    await new Promise((resolve) => setTimeout(resolve, 100))
    return steps
  })
  expect(left).toEqual([])
})

test('however often the content changes its size, the collections hear of it once a frame', async () => {
  const calls = await page.evaluate(async () => {
    let count = 0
    const nextFrame = () => new Promise(requestAnimationFrame)
    scrolling.subscribeFileManagerGeometry(files, () => {
      count += 1
    })
    for (let frame = 0; frame < 4; frame += 1) await nextFrame()
    const before = count
    const content = files.firstElementChild as HTMLElement
    for (const height of [4000, 3000, 2000]) content.style.height = `${height}px`
    for (let frame = 0; frame < 4; frame += 1) await nextFrame()
    return count - before
  })
  expect(calls).toBe(1)
})

test('the wheel glides through the files, and leaves to the browser what is not for them', async () => {
  await page.evaluate(() => {
    leave = [scrolling.subscribeFileManagerWheel(files), scrolling.subscribeFileManagerWheel(files)]
    leave[0]?.()
  })
  await page.mouse.move(600, 400)
  for (let turn = 0; turn < 3; turn += 1) await page.mouse.wheel(0, 100)
  await expect.poll(readTop).toBe(300)

  // Somebody takes the scrollbar while the files still glide.
  await page.evaluate(() => {
    const move = () => setTimeout(() => files.scrollTo(0, 2000), 30)
    window.addEventListener('wheel', move, { capture: true, once: true })
  })
  await page.mouse.wheel(0, 400)
  await page.waitForTimeout(250)
  expect(await readTop()).toBe(2000)

  await page.evaluate(() => files.scrollTo(0, 0))
  await page.mouse.move(100, 100)
  await page.mouse.wheel(0, 150)
  await expect.poll(() => page.locator('#nested').evaluate((box) => box.scrollTop)).toBe(150)
  expect(await readTop()).toBe(0)
})
