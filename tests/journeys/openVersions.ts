import type { Page } from 'playwright-core'

/** Opens the details of the shown file at its versions. */
export async function openVersions(page: Page): Promise<void> {
  await page.getByRole('button', { name: '展开信息栏' }).click()
  // A click on the tab would miss it while it still moves in.
  await page.locator('.preview-sidebar').evaluate(async (sidebar) => {
    await Promise.allSettled(sidebar.getAnimations().map(({ finished }) => finished))
  })
  await page.getByRole('tab', { name: '版本' }).click()
}
