import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../main/desktop/browser/findBrowser'
import { startKitServer } from '../../scripts/steps/startKitServer'

export interface KitPage {
  readonly page: Page
  readonly address: string
  stop(): Promise<void>
}

/** The page with every control, in a browser without the application. It can load any module of the pages. */
export async function startKitPage(): Promise<KitPage> {
  const server = await startKitServer()
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
  return {
    page: await browser.newPage(),
    address: server.resolvedUrls?.local[0] ?? '',
    async stop() {
      await browser.close()
      await server.close()
    },
  }
}
