import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'

/** Lends a step a free path that begins like this, for a file of its own. What it leaves there is removed. */
export async function withTemporaryFile<Result>(
  pathStart: string,
  step: (temporaryPath: string) => Promise<Result>,
): Promise<Result> {
  const temporaryPath = `${pathStart}${randomUUID()}.tmp`
  try {
    return await step(temporaryPath)
  } finally {
    await rm(temporaryPath, { force: true })
  }
}
