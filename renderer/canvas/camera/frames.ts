type Step = () => void

const moves = new Set<Step>()
const drawings = new Set<Step>()
let request: number | undefined

/** Runs once in the next frame, before anything is drawn in it. */
export function moveInFrame(move: Step): void {
  moves.add(move)
  request ??= requestAnimationFrame(runFrame)
}

/** Runs once in the next frame, or in this one while it still moves. */
export function drawInFrame(draw: Step): void {
  drawings.add(draw)
  request ??= requestAnimationFrame(runFrame)
}

function runFrame() {
  // What a move asks for next belongs to the next frame, what it has to draw to this one.
  request = 0
  runAll(moves)
  request = undefined
  runAll(drawings)
  if (moves.size > 0 || drawings.size > 0) request ??= requestAnimationFrame(runFrame)
}

function runAll(steps: Set<Step>) {
  const present = [...steps]
  steps.clear()
  for (const step of present) step()
}
