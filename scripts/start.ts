import { buildApplication } from './steps/buildApplication'
import { ensureWindowTools, openDisplay } from './steps/openDisplay'
import { runApplication } from './steps/runApplication'

if (!(await ensureWindowTools())) process.exit(1)
await buildApplication()
await openDisplay()
runApplication('dist/main').once('exit', (code) => process.exit(code ?? 1))
