import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { installTemporaryFile, pathExists } from '../contents/installTemporaryFile'
import { withTemporaryFile } from '../contents/withTemporaryFile'
import { SharedJobs } from '../SharedJobs'

const jobs = new SharedJobs()

/** Makes a file that is drawn from a picture, unless it exists. It has its final name only once it is whole. */
export function ensureCachedFile(
  path: string,
  make: (temporaryPath: string) => Promise<unknown>,
): Promise<void> {
  return jobs.run(path, async () => {
    if (await pathExists(path)) return
    try {
      await mkdir(dirname(path), { recursive: true })
      await withTemporaryFile(`${path}.`, async (temporaryPath) => {
        await make(temporaryPath)
        await installTemporaryFile(temporaryPath, path, { replace: true })
      })
    } catch (error) {
      // Another thread may have been faster.
      if (!(await pathExists(path))) throw error
    }
  })
}
