import { expect, test } from 'vitest'
import { type ChannelFrame, decodeFrame, encodeFrame } from './channelFrame'

const frames: Record<string, ChannelFrame> = {
  'no value': { kind: 'request', id: 1, channel: 'a:b' },
  'a null value': { kind: 'reply', id: 1, value: null },
  'text that looks like bytes': {
    kind: 'reply',
    id: 2,
    value: { places: [], bytes: null, text: '中\u0000文' },
  },
  'bytes as the value itself': { kind: 'reply', id: 3, value: new Uint8Array([0, 255, 7]) },
  'bytes deep inside, one array empty': {
    kind: 'request',
    id: 4,
    channel: 'project:import',
    value: {
      note: null,
      files: [
        { name: '一.png', bytes: new Uint8Array([1, 2, 3]) },
        { name: 'b', bytes: new Uint8Array() },
        { name: 'c', bytes: new Uint8Array([9, 8, 7, 6]).subarray(1, 3) },
      ],
    },
  },
}

test.each(Object.entries(frames))('a frame with %s arrives unchanged', (_name, frame) => {
  const received = decodeFrame(encodeFrame(frame))
  expect(received).toEqual(frame)
  expect('value' in received).toBe('value' in frame)
})

test('a frame cannot put bytes outside itself', () => {
  const head = new TextEncoder().encode(
    '{"frame":{"kind":"reply","id":1},"places":[{"path":["__proto__","stolen"],"length":1}]}',
  )
  const encoded = new Uint8Array(4 + head.length + 1)
  new DataView(encoded.buffer).setUint32(0, head.length)
  encoded.set(head, 4)
  decodeFrame(encoded)
  expect({}).not.toHaveProperty('stolen')
})
