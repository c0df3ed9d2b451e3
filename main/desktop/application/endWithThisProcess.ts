import type { ChildProcess } from 'node:child_process'

/** Ends a program that nobody could use any more once this process has ended. */
export function endWithThisProcess(child: ChildProcess): void {
  const end = () => child.kill()
  process.once('exit', end)
  child.once('exit', () => process.off('exit', end))
}
