import type { ChannelConnection } from '../contracts/wire/channelFrame'
import { shellChannels } from '../contracts/wire/shellChannels'

/**
 * A window may be on the screen before the application shows it. Until then it is empty: the page is laid out
 * and can be used, but nothing of it is seen but its ground, which the page paints behind its body.
 */
export function coverPage(connection: ChannelConnection): void {
  const cover = new CSSStyleSheet()
  cover.replaceSync('body { opacity: 0 }')
  document.adoptedStyleSheets.push(cover)
  connection.listen(shellChannels.shown, () => cover.replaceSync(''))
}
