import { checkWalls } from './steps/checkWalls'
import { runPackage } from './steps/runCommand'

const broken = checkWalls()
for (const line of broken) console.error(line)
const values = ['check', '--error-on-warnings', ...process.argv.slice(2)]
const statuses = [
  broken.length,
  await runPackage('@biomejs/biome/bin/biome', values),
  await runPackage('typescript/bin/tsc', ['-p', '.']),
  await runPackage('typescript/bin/tsc', ['-p', 'renderer']),
]
process.exit(statuses.some((status) => status !== 0) ? 1 : 0)
