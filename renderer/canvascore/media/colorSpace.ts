/** Red, green and blue, 0 to 255; means of several pixels have fractions. */
export type Rgb = readonly [red: number, green: number, blue: number]

/** How different two colours look: their distance in OKLab. */
export function colorDistance(one: Rgb, other: Rgb): number {
  const [lightness, a, b] = rgbToOklab(one)
  const [otherLightness, otherA, otherB] = rgbToOklab(other)
  return Math.hypot(lightness - otherLightness, a - otherA, b - otherB)
}

/** "#RRGGBB", in capitals. */
export function rgbToHex(color: Rgb): string {
  const digits = color.map((value) => Math.round(value).toString(16).padStart(2, '0'))
  return `#${digits.join('')}`.toUpperCase()
}

function rgbToOklab([red, green, blue]: Rgb): readonly [lightness: number, a: number, b: number] {
  const [r, g, b] = [srgbToLinear(red), srgbToLinear(green), srgbToLinear(blue)]
  const long = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const medium = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const short = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  return [
    0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short,
    1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short,
    0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short,
  ]
}

function srgbToLinear(value: number): number {
  const share = value / 255
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
}
