/** How many pixels a picture has, as its file tells. Fails where a file is cut off, or no page can decode it. */
export function countPixels(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const beginning = String.fromCharCode(...bytes.subarray(0, 16))
  for (const [sign, count] of kinds) if (sign.test(beginning)) return count(view)
  throw new Error('The picture is of no known kind.')
}

const kinds: readonly (readonly [sign: RegExp, count: (view: DataView) => number])[] = [
  [/^\x89PNG/, (view) => view.getUint32(16) * view.getUint32(20)],
  [/^\xff\xd8/, countJpegPixels],
  [/^RIFF.{4}WEBPVP8 /s, (view) => (view.getUint16(26, true) & 0x3fff) * (view.getUint16(28, true) & 0x3fff)],
  [/^RIFF.{4}WEBPVP8L/s, countLosslessWebpPixels],
  [
    /^RIFF.{4}WEBPVP8X/s,
    (view) => (1 + (view.getUint32(24, true) & 0xffffff)) * (1 + (view.getUint32(26, true) >>> 8)),
  ],
  [/^GIF8/, (view) => view.getUint16(6, true) * view.getUint16(8, true)],
  [/^BM/, (view) => Math.abs(view.getInt32(18, true) * view.getInt32(22, true))],
  [/^.{4}ftypavi/s, countAvifPixels],
]

function countLosslessWebpPixels(view: DataView): number {
  const sides = view.getUint32(21, true)
  return (1 + (sides & 0x3fff)) * (1 + ((sides >>> 14) & 0x3fff))
}

/** The first segment that begins a frame tells them, behind others of any length. */
function countJpegPixels(view: DataView): number {
  let place = 2
  for (;;) {
    const mark = view.getUint16(place)
    const isFrame = mark >= 0xffc0 && mark <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(mark)
    if (isFrame) return view.getUint16(place + 5) * view.getUint16(place + 7)
    // Any number of the same byte may stand before a mark.
    place += mark === 0xffff ? 1 : 2 + view.getUint16(place + 2)
  }
}

/** Its parts have sizes of their own; the largest is that of the whole. */
function countAvifPixels(view: DataView): number {
  const SIZE = 0x69737065
  let most = 0
  for (let place = 0; place < Math.min(view.byteLength - 16, 65_536); place++) {
    if (view.getUint32(place) !== SIZE) continue
    most = Math.max(most, view.getUint32(place + 8) * view.getUint32(place + 12))
  }
  return most
}
