import * as z from 'zod/mini'
import { real } from '../valueRecords'

export const appUpdateStateSchema = z.object({
  status: z.enum([
    'disabled',
    'idle',
    'checking',
    'available',
    'downloading',
    'downloaded',
    'up-to-date',
    'error',
  ]),
  currentVersion: z.string(),
  availableVersion: z.nullable(z.string()),
  updateMode: z.nullable(z.literal('automatic')),
  /** Percent of the download. */
  progress: z.nullable(real(0, 100)),
  /** Why an update failed or is disabled, for the user. */
  message: z.nullable(z.string()),
  releaseNotes: z.nullish(z.array(z.string())),
  releaseDate: z.nullish(z.string()),
})
export type AppUpdateState = z.infer<typeof appUpdateStateSchema>
