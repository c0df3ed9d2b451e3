/** In a profile, a curve that is a straight line: without points, or a power of 1 in either way of writing it. */
const STRAIGHT_CURVES = [
  '637572760000000000000000',
  '6375727600000000000000010100',
  '7061726100000000000000000001',
]

/** Whether a profile says that numbers are amounts of light, as Photoshop's are with 32 bits, and not levels of a screen. */
export function isLight(profile: Buffer | undefined): boolean {
  return STRAIGHT_CURVES.some((curve) => profile?.includes(curve, 0, 'hex'))
}
