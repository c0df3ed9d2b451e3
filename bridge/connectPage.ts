import { type ChannelConnection, decodeFrame, encodeFrame } from '../contracts/wire/channelFrame'

interface Waiting {
  readonly resolve: (value: unknown) => void
  readonly reject: (error: Error) => void
}

/** Connects this page with the main process. Requests may be made at once; they wait for the connection. */
export function connectPage(): ChannelConnection {
  const socket = new WebSocket(`ws://${location.host}${location.pathname}`)
  const settled = new Promise((resolve) => {
    socket.addEventListener('open', resolve)
    socket.addEventListener('close', resolve)
  })
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, Set<{ hear: (value: unknown) => void }>>()
  let lastId = 0

  socket.binaryType = 'arraybuffer'
  socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) => {
    const frame = decodeFrame(typeof data === 'string' ? data : new Uint8Array(data))
    if (frame.kind === 'event') return hear(frame.channel, frame.value)
    const request = waiting.get(frame.id)
    waiting.delete(frame.id)
    if (frame.kind === 'reply') request?.resolve(frame.value)
    if (frame.kind === 'failure') request?.reject(new Error(frame.message))
  })
  socket.addEventListener('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('The connection to the application is lost.'))
    waiting.clear()
  })

  function hear(channel: string, value: unknown) {
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener.hear(value)
      } catch (error) {
        // One failing listener must not keep the event from the others.
        reportError(error)
      }
    }
  }

  return {
    async request(channel, value) {
      lastId += 1
      const id = lastId
      const encoded = encodeFrame({ kind: 'request', id, channel, value })
      if (socket.readyState === WebSocket.CONNECTING) await settled
      if (socket.readyState !== WebSocket.OPEN) throw new Error('The connection to the application is lost.')
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        socket.send(encoded)
      })
    },
    listen(channel, hear) {
      const listener = { hear }
      const others = listeners.get(channel) ?? new Set()
      listeners.set(channel, others.add(listener))
      return () => others.delete(listener)
    },
  }
}
