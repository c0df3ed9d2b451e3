const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-'

/** A new identifier for a record that a page makes: twelve random characters, after the prefix if there is one. */
export function generateId(prefix?: string): string {
  const bytes = crypto.getRandomValues(new Uint8Array(12))
  const id = Array.from(bytes, (byte) => characters[byte & 63]).join('')
  return prefix ? `${prefix}_${id}` : id
}
