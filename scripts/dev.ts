import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer as createNetServer } from 'node:net'
import { watch } from 'rolldown'
import { createServer } from 'vite'
import { endWithThisProcess } from '../main/desktop/application/endWithThisProcess'
import { applicationEnvironment, bridgeBundle, buildApplication, mainBundle } from './steps/buildApplication'
import { projectFolder } from './steps/runCommand'
import { ensureSystemTools } from './steps/systemPackages'

// Pages reload by themselves as they change; a change of the main process or the bridge starts the application anew.
if (!ensureSystemTools('dialogs')) process.exit(1)
await buildApplication()
// The build has left its own mode behind, in which changed parts of a page can't be replaced.
process.env.NODE_ENV = 'development'
const pageServer = await startPageServer()
let application: ChildProcess | undefined
let restarting = Promise.resolve()
let hasFailed = false

watch([mainBundle(), bridgeBundle()]).on('event', (event) => {
  if (event.code === 'START') hasFailed = false
  if (event.code === 'ERROR') {
    hasFailed = true
    console.error(event.error.message)
  }
  if (event.code === 'END' && !hasFailed) restarting = restarting.then(restartApplication)
})

async function restartApplication() {
  const previous = application
  application = undefined
  if (previous && previous.exitCode === null) {
    previous.kill()
    await once(previous, 'exit')
  }
  const started = spawn(process.execPath, ['dist/main/startMainProcess.js'], {
    cwd: projectFolder,
    stdio: 'inherit',
    env: { ...process.env, ...applicationEnvironment, BRISKLOOM_PAGE_SERVER: pageServer },
  })
  endWithThisProcess(started)
  started.once('exit', (code) => {
    if (application === started) process.exit(code ?? 0)
  })
  application = started
}

async function startPageServer(): Promise<string> {
  const port = await findFreePort()
  // Pages come through the application's own address, so the reload channel must name this server itself.
  const server = await createServer({
    server: { port, strictPort: true, ws: { protocol: 'ws', host: '127.0.0.1', clientPort: port } },
  })
  await server.listen()
  return `http://127.0.0.1:${port}`
}

async function findFreePort(): Promise<number> {
  const probe = createNetServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const address = probe.address()
  probe.close()
  return typeof address === 'object' && address ? address.port : 5173
}
