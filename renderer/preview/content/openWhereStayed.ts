/** Milliseconds. Whoever steps on so soon only passes by, for which no process has to be started. */
const PASSING = 200
let lastStep = Number.NEGATIVE_INFINITY

/** Opens the cell of a file that the preview has stepped to, unless it steps on. Answers how to call that off. */
export function openWhereStayed(open: () => void): () => void {
  const now = performance.now()
  const opening = setTimeout(open, now < lastStep + PASSING ? PASSING : 0)
  lastStep = now
  return () => clearTimeout(opening)
}
