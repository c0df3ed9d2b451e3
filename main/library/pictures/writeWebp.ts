import { writeFile } from 'node:fs/promises'
import type { Sharp } from 'sharp'

/** Written by the system, whose errors tell a full disk from a broken picture. */
export async function writeWebp(picture: Sharp, webpPath: string, quality: number): Promise<void> {
  await writeFile(webpPath, await picture.webp({ quality, effort: 3 }).toBuffer())
}
