import { basename, join } from 'node:path'
import type { BenchResult } from '../tests/benchmarks/BenchResult'
import { buildApplication } from './steps/buildApplication'
import { chooseFiles } from './steps/chooseFiles'
import { projectFolder } from './steps/runCommand'
import { ensureSystemTools } from './steps/systemPackages'
import { takeTemporaryFolder } from './steps/takeTemporaryFolder'
import { withVirtualDisplay } from './steps/virtualDisplay'

const files = chooseFiles(['tests/benchmarks'], /\.bench\.ts$/, process.argv.slice(2))

if (!(await ensureSystemTools('display', 'windowManager', 'keyboardTool'))) process.exit(1)
await buildApplication()
takeTemporaryFolder()
await withVirtualDisplay(runAll)
process.exit()

async function runAll() {
  for (const file of files) {
    console.log(`\n${basename(file, '.bench.ts')}`)
    const { bench } = (await import(join(projectFolder, file))) as { bench: () => Promise<BenchResult[]> }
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
