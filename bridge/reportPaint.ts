import type { ChannelConnection } from '../contracts/wire/channelFrame'
import { shellChannels } from '../contracts/wire/shellChannels'

/**
 * Tells once that the page has something to show. A window that is not yet shown paints nothing, so this goes
 * by the page's content: it has been read, styles included, and its root is filled. Its pictures may still come.
 */
export function reportPaint(connection: ChannelConnection): void {
  document.addEventListener('DOMContentLoaded', () => {
    const root = document.getElementById('root') ?? document.body
    const report = () => void connection.request(shellChannels.painted)
    if (root.hasChildNodes()) return report()
    const observer = new MutationObserver(() => {
      observer.disconnect()
      report()
    })
    observer.observe(root, { childList: true })
  })
}
