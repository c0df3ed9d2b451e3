import { runBuilt } from './runBuilt'

export type ScanStep = 'record' | 'scan' | 'import' | 'draw' | 'walk' | 'awaitedWalk'

export interface ScanMeasurement {
  readonly milliseconds: number
  /** The longest time for which the main thread could do nothing else. */
  readonly longestBlock: number
  /** Of the whole process, since it was started. */
  readonly peakMegabytes: number
}

/** Measures steps one after another in a process of its own. */
export async function runScans(
  libraryFolder: string,
  sourceDirectory: string,
  steps: readonly ScanStep[],
): Promise<ScanMeasurement[]> {
  return runBuilt('measureScans', [libraryFolder, sourceDirectory, ...steps])
}
