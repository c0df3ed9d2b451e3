import type { ChannelConnection } from '../contracts/wire/channelFrame'
import { shellChannels } from '../contracts/wire/shellChannels'

/**
 * A window may be on the screen before the application shows it. Until then it is empty: the page is laid out
 * and can be used, but not seen.
 */
export function coverPage(connection: ChannelConnection): void {
  const { style } = document.documentElement
  style.opacity = '0'
  connection.listen(shellChannels.shown, () => style.removeProperty('opacity'))
}
