import type { ChannelConnection } from '../contracts/wire/channelFrame'
import { shellChannels } from '../contracts/wire/shellChannels'
import { listenLast } from './listenLast'

const RIGHT_BUTTON = 2

/** Links that lead out of the application go to the system, before the engine opens a window for them. */
export function guardLinks(connection: ChannelConnection): void {
  const guard = (event: MouseEvent) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null
    if (event.defaultPrevented || event.button === RIGHT_BUTTON) return
    if (!link?.href || link.download || new URL(link.href).origin === location.origin) return
    event.preventDefault()
    void connection.request(shellChannels.openLink, link.href)
  }
  listenLast('click', guard)
  listenLast('auxclick', guard)
}
