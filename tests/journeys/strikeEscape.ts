import type { Page } from 'playwright-core'

/**
 * Closes the preview by its key. A cell that had the focus ends with it, and then never answers that the key was let go:
 * the test would wait for that for good.
 */
export async function strikeEscape({ keyboard }: Page): Promise<void> {
  await keyboard.down('Escape')
  keyboard.up('Escape').catch(() => {})
}
