import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import { endWithThisProcess } from '../../main/desktop/application/endWithThisProcess'
import { applicationEnvironment } from './buildApplication'
import { projectFolder } from './runCommand'

/** More than it takes to save, and to close all windows. */
const ENDING_LIMIT_MILLISECONDS = 15_000

/**
 * Starts the main process that was built into this folder. An interrupt ends the application first: its windows close
 * in order while their display is still there.
 */
export function runApplication(folder: string, environment: NodeJS.ProcessEnv = {}): ChildProcess {
  const application = spawn(process.execPath, [join(folder, 'startMainProcess.js')], {
    cwd: projectFolder,
    stdio: 'inherit',
    env: { ...process.env, ...applicationEnvironment, ...environment },
  })
  endWithThisProcess(application)
  const end = () => {
    application.once('exit', () => process.exit())
    if (!application.kill()) process.exit()
    setTimeout(() => process.exit(1), ENDING_LIMIT_MILLISECONDS)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    const earlier = process.listeners(signal)
    // In this order: without any listener, Node would drop a signal that has just arrived.
    process.on(signal, end)
    for (const listener of earlier) process.off(signal, listener)
  }
  return application
}
