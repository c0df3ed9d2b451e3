import { applicationEnvironment, buildApplication } from './steps/buildApplication'
import { runCommand } from './steps/runCommand'
import { ensureSystemTools } from './steps/systemPackages'

const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY) || Boolean(process.env.WAYLAND_DISPLAY)

if (!hasDisplay) {
  console.error('BriskLoom opens windows, and this session has no display to show them on.')
  process.exit(1)
}
if (!ensureSystemTools('dialogs')) process.exit(1)
await buildApplication()
process.exit(await runCommand(process.execPath, ['dist/main/startMainProcess.js'], applicationEnvironment))
