import * as z from 'zod'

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
  availableVersion: z.string().nullable(),
  updateMode: z.literal('automatic').nullable(),
  /** Percent of the download. */
  progress: z.number().min(0).max(100).nullable(),
  /** Why an update failed or is disabled, for the user. */
  message: z.string().nullable(),
  releaseNotes: z.array(z.string()).nullable().optional(),
  releaseDate: z.string().nullable().optional(),
})
export type AppUpdateState = z.infer<typeof appUpdateStateSchema>
