/** What a page needs to speak with the main process. */
export interface ChannelConnection {
  /** Settles with the one reply, or rejects with the text that the handler threw. Undefined sends no value. */
  request(channel: string, value?: unknown): Promise<unknown>
  /** Calls the listener for each event on the channel, in order, until the answered function is called. */
  listen(channel: string, listener: (value: unknown) => void): () => void
}

/** One message between a page and the main process. A `value` that is absent stays absent. */
export type ChannelFrame =
  | { readonly kind: 'request'; readonly id: number; readonly channel: string; readonly value?: unknown }
  | { readonly kind: 'reply'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly message: string }
  | { readonly kind: 'event'; readonly channel: string; readonly value?: unknown }
