/** Milliseconds that a movement takes in the styles; none for whoever wants no movement. */
export function readStyleTime(name: '--time-appear' | '--time-travel'): number {
  const text = getComputedStyle(document.documentElement).getPropertyValue(name)
  return Number.parseFloat(text) * (text.endsWith('ms') ? 1 : 1000)
}
