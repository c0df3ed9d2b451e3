import type { ChildProcess } from 'node:child_process'

/** Nobody could use this program any more once the application has ended. */
export function endWithThisProcess(child: ChildProcess): void {
  const end = () => child.kill()
  process.once('exit', end)
  child.once('exit', () => process.off('exit', end))
}
