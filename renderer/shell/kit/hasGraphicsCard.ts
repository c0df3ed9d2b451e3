import { readStoredText, writeStoredText } from '../store/storedValue'

const STORAGE_KEY = 'briskloom.graphics-card'

let answer: boolean | undefined

/** Without one, blur and layers that move by themselves cost most of a view's frames. */
export function hasGraphicsCard(): boolean {
  if (answer === undefined) {
    answer = ask()
    writeStoredText(STORAGE_KEY, String(answer))
  }
  return answer
}

/** What a window found out before: to ask anew would hold up the first frame. */
export function hadGraphicsCard(): boolean {
  return answer ?? readStoredText(STORAGE_KEY) === 'true'
}

function ask(): boolean {
  const context = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true })
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return context !== null
}
