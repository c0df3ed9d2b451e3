import { checkWalls } from './steps/checkWalls'
import { runPackage } from './steps/runCommand'

const broken = checkWalls()
for (const line of broken) console.error(line)
const status = await runPackage('@biomejs/biome/bin/biome', [
  'check',
  '--error-on-warnings',
  ...process.argv.slice(2),
])
process.exit(broken.length > 0 ? 1 : status)
