import * as z from 'zod'
import {
  assetIdSchema,
  contentHashSchema,
  countSchema,
  ordinalSchema,
  projectIdSchema,
  timeSchema,
  versionIdSchema,
} from '../valueRecords'

export const desktopAssetVersionSchema = z.object({
  id: versionIdSchema,
  ordinal: ordinalSchema,
  contentHash: contentHashSchema,
  /** Where the source lay when the version was recorded. */
  sourceRelativePath: z.string().min(1),
  /** "import" is a file's first version, "watcher" a change seen by a scan, "manual" one made in the application. */
  origin: z.enum(['import', 'watcher', 'manual']),
  /** "pending" waits for the user's decision. */
  state: z.enum(['pending', 'confirmed', 'rejected']),
  note: z.string().nullable(),
  detectedAt: timeSchema,
  confirmedAt: timeSchema.nullable(),
})
export type DesktopAssetVersion = z.infer<typeof desktopAssetVersionSchema>

export const desktopAssetSchema = z.object({
  id: assetIdSchema,
  projectId: projectIdSchema,
  title: z.string().min(1),
  /** Only "review" (a version is pending) and "approved" are written today. */
  status: z.enum(['draft', 'review', 'approved', 'archived']),
  sourceRelativePath: z.string().min(1),
  workingVersionId: versionIdSchema,
  confirmedVersionId: versionIdSchema,
  /** In rising `ordinal`. */
  versions: z.array(desktopAssetVersionSchema).min(1),
})
export type DesktopAsset = z.infer<typeof desktopAssetSchema>

export const projectAssetPageCursorSchema = z.object({
  afterPath: z.string().min(1),
  /** Decides between entries of the same path. */
  afterId: z.uuid(),
  revision: countSchema,
})
export type ProjectAssetPageCursor = z.infer<typeof projectAssetPageCursorSchema>

export const projectAssetPageRequestSchema = z.object({
  projectId: projectIdSchema,
  limit: z.int().min(1).max(256).default(128),
  cursor: projectAssetPageCursorSchema.optional(),
})
export type ProjectAssetPageRequest = z.infer<typeof projectAssetPageRequestSchema>

export const projectAssetPageResultSchema = z.discriminatedUnion('status', [
  /** The index has changed since the cursor was made. */
  z.object({ status: z.literal('stale') }),
  z.object({
    status: z.literal('ok'),
    assets: z.array(desktopAssetSchema),
    nextCursor: projectAssetPageCursorSchema.nullable(),
  }),
])
export type ProjectAssetPageResult = z.infer<typeof projectAssetPageResultSchema>

const versionNoteSchema = z.string().trim().max(500).nullable()

export const confirmAssetVersionRequestSchema = z.object({
  assetId: assetIdSchema,
  versionId: versionIdSchema,
  note: versionNoteSchema.optional(),
})
export type ConfirmAssetVersionRequest = z.infer<typeof confirmAssetVersionRequestSchema>

export const rejectAssetVersionRequestSchema = z.object({
  assetId: assetIdSchema,
  versionId: versionIdSchema,
})
export type RejectAssetVersionRequest = z.infer<typeof rejectAssetVersionRequestSchema>

export const getAssetRequestSchema = z.object({ assetId: assetIdSchema })
export type GetAssetRequest = z.infer<typeof getAssetRequestSchema>

export const updateAssetVersionNoteRequestSchema = z.object({
  assetId: assetIdSchema,
  versionId: versionIdSchema,
  /** Null and the empty text clear the note. */
  note: versionNoteSchema,
})
export type UpdateAssetVersionNoteRequest = z.infer<typeof updateAssetVersionNoteRequestSchema>
