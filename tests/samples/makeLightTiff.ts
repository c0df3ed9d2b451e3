import sharp, { type Sharp } from 'sharp'

const STRAIGHT_CURVE = Buffer.from('0000000000010000', 'hex')

/**
 * As programs for photos keep much light: numbers of 32 bits with a profile. They are amounts of light, or levels as on
 * a screen where told how to make these.
 */
export async function makeLightTiff(
  picture: Sharp,
  toLevel?: (light: number) => number,
): Promise<Buffer<ArrayBuffer>> {
  const options = { resolveWithObject: true, compression: 'none' } as const
  const { data, info } = await picture.clone().toColourspace('scrgb').tiff(options).toBuffer(options)
  const { icc = data } = await sharp(await picture.clone().withIccProfile('srgb').png().toBuffer()).metadata()
  if (!toLevel) STRAIGHT_CURVE.copy(icc, icc.indexOf('para') + 8)
  for (let pixel = 0; toLevel && pixel < info.width * info.height * 3; pixel += 1) {
    data.writeFloatLE(toLevel(data.readFloatLE(8 + pixel * 4)), 8 + pixel * 4)
  }
  // In place of a resolution.
  const row = data.indexOf(Buffer.from('1b01050001000000', 'hex'))
  data.write('73870700', row, 'hex')
  data.writeUInt32LE(icc.length, row + 4)
  data.writeUInt32LE(data.length, row + 8)
  return Buffer.concat([data, icc])
}
