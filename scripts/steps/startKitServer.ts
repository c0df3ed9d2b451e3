import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { createServer, type ViteDevServer } from 'vite'
import { projectFolder } from './runCommand'

/** Serves a page with every control of the pages, in each of its states, both themes and both languages. */
export async function startKitServer(): Promise<ViteDevServer> {
  const server = await createServer({
    configFile: false,
    root: join(projectFolder, 'renderer', 'shell', 'kit', 'page'),
    cacheDir: join(projectFolder, 'node_modules', '.vite-kit'),
    plugins: [react()],
    server: { host: '127.0.0.1', fs: { allow: [projectFolder] } },
    logLevel: 'warn',
  })
  return server.listen()
}
