import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { BenchResult } from '../tests/benchmarks/BenchResult'
import { buildApplication } from './steps/buildApplication'
import { projectFolder } from './steps/runCommand'
import { ensureSystemTools } from './steps/systemPackages'
import { withVirtualDisplay } from './steps/virtualDisplay'

const folder = join(projectFolder, 'tests', 'benchmarks')
const wanted = process.argv.slice(2)
const files = readdirSync(folder)
  .filter((file) => file.endsWith('.bench.ts'))
  .filter((file) => wanted.length === 0 || wanted.some((name) => file.includes(name)))

if (!ensureSystemTools('display', 'windowManager', 'keyboardTool')) process.exit(1)
await buildApplication()
await withVirtualDisplay(runAll)
process.exit()

async function runAll() {
  for (const file of files) {
    console.log(`\n${file.replace('.bench.ts', '')}`)
    const { bench } = (await import(join(folder, file))) as { bench: () => Promise<BenchResult[]> }
    for (const result of await bench()) console.log(`  ${describe(result)}`)
  }
}

function describe({ name, value, unit, yardstick }: BenchResult): string {
  const measured = `${name}: ${round(value)} ${unit}`
  if (!yardstick) return measured
  return `${measured}; ${yardstick.name}: ${round(yardstick.value)} ${unit}; ratio ${round(value / yardstick.value)}`
}

function round(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toPrecision(3)
}
