import type { Metadata } from 'sharp'
import type { PictureSize } from '../../contracts/imageedit/editGeometry'
import { correctExif } from './correctExif'
import { correctIptc } from './correctIptc'
import { correctXmp } from './correctXmp'

const EXIF_AND_XMP = 0xe1
const IPTC = 0xed
const START_OF_SCAN = 0xda
const XMP_HEADER = 'http://ns.adobe.com/xap/1.0/\0'
const MAX_SEGMENT_BYTES = 0xffff

/** Gives an edited JPEG what the camera and people wrote into its source, corrected, in place of its own data. */
export function describeJpeg(jpeg: Buffer, { exif, xmpAsString, iptc }: Metadata, size: PictureSize): Buffer {
  return Buffer.concat([
    jpeg.subarray(0, 2),
    ...makeSegment(EXIF_AND_XMP, exif && correctExif(exif, size)),
    ...makeSegment(EXIF_AND_XMP, xmpAsString && Buffer.from(XMP_HEADER + correctXmp(xmpAsString, size))),
    ...makeSegment(IPTC, iptc && correctIptc(iptc, size)),
    ...listOtherSegments(jpeg),
  ])
}

/** None for data that is missing, or longer than a JPEG can hold. */
function makeSegment(marker: number, data: Buffer | '' | null | undefined): Buffer[] {
  if (!data || data.length + 2 > MAX_SEGMENT_BYTES) return []
  const head = Buffer.from([0xff, marker, 0, 0])
  head.writeUInt16BE(data.length + 2, 2)
  return [head, data]
}

/** Everything behind the first two bytes but such data. */
function listOtherSegments(jpeg: Buffer): Buffer[] {
  const others: Buffer[] = []
  let place = 2
  while (jpeg[place + 1] !== START_OF_SCAN && place + 4 < jpeg.length) {
    const end = place + 2 + jpeg.readUInt16BE(place + 2)
    const marker = jpeg[place + 1] as number
    if (marker !== EXIF_AND_XMP && marker !== IPTC) others.push(jpeg.subarray(place, end))
    place = end
  }
  return [...others, jpeg.subarray(place)]
}
