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
  journeys: () =>
    inWindows((environment) => runPackage(vitest, ['run', '--project', 'journeys'], environment)),
}

async function inWindows(run: (environment: NodeJS.ProcessEnv) => Promise<number>): Promise<number> {
  const tools = [
    'browser',
    'dialogs',
    'display',
    'windowManager',
    'windowTool',
    'keyboardTool',
    'chineseFont',
  ] as const
  if (process.platform !== 'linux') return run({})
  return ensureSystemTools(tools) ? withVirtualDisplay('1600x1000', run) : 1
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
