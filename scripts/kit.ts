import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { createServer } from 'vite'
import { projectFolder } from './steps/runCommand'

// A page with every control of the pages, in each of its states, both themes and both languages.
const server = await createServer({
  configFile: false,
  root: join(projectFolder, 'renderer', 'shell', 'kit', 'page'),
  cacheDir: join(projectFolder, 'node_modules', '.vite-kit'),
  plugins: [react()],
  server: { fs: { allow: [projectFolder] } },
})
await server.listen()
server.printUrls()
