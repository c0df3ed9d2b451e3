import type { Page } from 'playwright-core'
import { comeToRest } from './comeToRest'

/** Opens the details of the shown file at its versions. */
export async function openVersions(page: Page): Promise<void> {
  await page.getByRole('button', { name: '展开信息栏' }).click()
  await comeToRest(page.locator('.preview-sidebar'))
  await page.getByRole('tab', { name: '版本' }).click()
}
