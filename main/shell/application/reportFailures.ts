import { sourceStack } from '../../desktop/application/sourceStack'
import type { DesktopShell } from '../../desktop/DesktopShell'
import type { DesktopLogger } from '../../library/DesktopLogger'
import { mainT } from './applicationLanguage'

interface FailureReport {
  readonly logger: DesktopLogger
  readonly logDirectory: string
  /** Nobody is there to read a box. */
  readonly isUnseen: boolean
}

/** An exception that nobody has caught ends the application, which tells those at its windows and at its terminal. */
export function reportFailures(shell: DesktopShell, { logger, logDirectory, isUnseen }: FailureReport): void {
  let isTold = isUnseen
  process.on('uncaughtException', (error) => {
    write('process.uncaughtException', error)
    shell.setExitCode(1)
    shell.quit()
    if (isTold) return
    isTold = true
    const message = mainT(
      'BriskLoom 遇到意外错误，已关闭。请重新打开应用。详细信息记录在 {0} 中。',
      logDirectory,
    )
    // Where the box lacks its program, the terminal has told it.
    shell.dialogs.showMessage({ kind: 'error', title: shell.name, message, isLast: true }).catch(() => {})
  })
  process.on('unhandledRejection', (reason) => write('process.unhandledRejection', reason))

  function write(event: string, error: unknown) {
    const stack = sourceStack(error)
    if (error instanceof Error) error.stack = stack
    logger.error(event, error)
    process.stderr.write(`${stack}\n`)
  }
}
