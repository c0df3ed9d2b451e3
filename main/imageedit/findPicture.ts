/** A JPEG or PNG in base64. */
export const WRITTEN_PICTURE = /\/9j\/[\w+/]{20}|iVBORw0KGgo/
/** How JPEG, PNG, WebP and Photoshop files begin. Some cameras change the first byte of a JPEG. */
const PICTURE = new RegExp(
  `\\xd8\\xff[\\xc4\\xdb\\xe0\\xe1]|\\x89PNG\\r\\n|RIFF....WEBP|8BPS\\0[\\x01\\x02]|${WRITTEN_PICTURE.source}`,
  's',
)

/** Where a picture begins among other data; -1 without one. */
export function findPicture(data: Buffer): number {
  return data.toString('latin1').search(PICTURE)
}
