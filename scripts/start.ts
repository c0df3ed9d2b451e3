import { applicationEnvironment, buildApplication } from './steps/buildApplication'
import { ensureWindowTools, openDisplay } from './steps/openDisplay'
import { runCommand } from './steps/runCommand'

if (!ensureWindowTools()) process.exit(1)
await buildApplication()
await openDisplay()
process.exit(await runCommand(process.execPath, ['dist/main/startMainProcess.js'], applicationEnvironment))
