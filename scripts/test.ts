import { buildApplication } from './steps/buildApplication'
import { runCommand, runPackage } from './steps/runCommand'
import { ensureSystemTools } from './steps/systemPackages'
import { withVirtualDisplay } from './steps/virtualDisplay'

const tsc = 'typescript/bin/tsc'
const vitest = 'vitest/vitest.mjs'

/** Every check, in order: the quick ones first. */
const stages: Record<string, () => Promise<number>> = {
  types: async () => (await runPackage(tsc, ['-p', '.'])) || runPackage(tsc, ['-p', 'renderer']),
  lint: () => runCommand(process.execPath, ['--import', 'tsx', 'scripts/lint.ts']),
  build: async () => {
    await buildApplication()
    return 0
  },
  unit: () => runPackage(vitest, ['run', '--project', 'unit']),
  journeys: async () => {
    const hasTools = ensureSystemTools(
      'dialogs',
      'display',
      'windowManager',
      'windowTool',
      'keyboardTool',
      'chineseFont',
    )
    return hasTools ? withVirtualDisplay(() => runPackage(vitest, ['run', '--project', 'journeys'])) : 1
  },
}

const times: string[] = []
let status = 0
for (const [name, run] of Object.entries(stages)) {
  console.log(`\n— ${name}`)
  const start = performance.now()
  const stageStatus = await run()
  times.push(`${name} ${((performance.now() - start) / 1000).toFixed(1)} s${stageStatus ? ' (failed)' : ''}`)
  status ||= stageStatus
}
console.log(`\n${times.join(' · ')}`)
process.exit(status)
