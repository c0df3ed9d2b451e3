import { readFile } from 'node:fs/promises'
import { parentPort } from 'node:worker_threads'
import { decodeHeic, decodeRaw } from './decodeCameraPicture'
import type { DecodingReply, DecodingTask } from './decodeInThread'
import { decodePsd } from './decodePsd'

// The decoders complain of each broken file on the console; its failure is told in the reply.
for (const level of ['log', 'warn', 'error'] as const) console[level] = () => {}

parentPort?.on('message', async (task: DecodingTask) => {
  const reply: DecodingReply = await draw(task).then(
    () => ({ failure: null }),
    // Compiled decoders also throw bare numbers and objects.
    (error) => ({ failure: error instanceof Error ? error.message : 'The picture could not be decoded' }),
  )
  parentPort?.postMessage(reply)
})

async function draw(task: DecodingTask): Promise<void> {
  const bytes = await readFile(task.sourcePath)
  if (task.kind === 'photoshop') {
    const picture = decodePsd(bytes, task.expectedSize)
    await picture
      .resize({ width: task.maxSize, height: task.maxSize, fit: 'inside', withoutEnlargement: true })
      .webp({ quality: task.quality, effort: 3 })
      .toFile(task.webpPath)
    return
  }
  const picture = await (task.kind === 'raw' ? decodeRaw(bytes, task.maxSize) : decodeHeic(bytes))
  const { maxSize } = task
  if (maxSize) picture.resize({ width: maxSize, height: maxSize, fit: 'inside', withoutEnlargement: true })
  await picture.jpeg({ quality: maxSize ? 90 : 95 }).toFile(task.jpegPath)
}
