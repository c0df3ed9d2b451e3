let answer: boolean | undefined

/** Without one, blur and layers that move by themselves cost most of a view's frames. */
export function hasGraphicsCard(): boolean {
  answer ??= ask()
  return answer
}

function ask(): boolean {
  const context = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true })
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return context !== null
}
