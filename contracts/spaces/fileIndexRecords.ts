import * as z from 'zod'
import { contentHashSchema, countSchema, projectIdSchema, timeSchema } from '../valueRecords'

export const projectFileSchema = z.object({
  id: z.uuid(),
  projectId: projectIdSchema,
  /** From the space's folder, separated by "/". */
  relativePath: z.string().min(1),
  name: z.string().min(1),
  /** Lower case, without the dot. */
  extension: z.string(),
  size: countSchema,
  createdAt: timeSchema.optional(),
  modifiedAt: timeSchema,
  /** Null until the file has been hashed. */
  contentHash: contentHashSchema.nullable(),
  width: z.int().positive().optional(),
  height: z.int().positive().optional(),
})
export type ProjectFile = z.infer<typeof projectFileSchema>

export const projectFilePageCursorSchema = z.object({
  afterPath: z.string().min(1),
  revision: countSchema,
})
export type ProjectFilePageCursor = z.infer<typeof projectFilePageCursorSchema>

export const projectFilePageRequestSchema = z.object({
  projectId: projectIdSchema,
  limit: z.int().min(1).max(1000).default(512),
  cursor: projectFilePageCursorSchema.optional(),
})
export type ProjectFilePageRequest = z.infer<typeof projectFilePageRequestSchema>

export const projectFilePageResultSchema = z.discriminatedUnion('status', [
  /** The index has changed since the cursor was made. */
  z.object({ status: z.literal('stale') }),
  z.object({
    status: z.literal('ok'),
    files: z.array(projectFileSchema),
    nextCursor: projectFilePageCursorSchema.nullable(),
  }),
])
export type ProjectFilePageResult = z.infer<typeof projectFilePageResultSchema>

export const projectIndexSummarySchema = z.object({
  projectId: projectIdSchema,
  fileCount: countSchema,
  totalSize: countSchema,
})
export type ProjectIndexSummary = z.infer<typeof projectIndexSummarySchema>

export const projectInitialFilesRequestSchema = z.object({
  projectId: projectIdSchema,
  limit: z.int().min(1).max(256).default(96),
})
export type ProjectInitialFilesRequest = z.infer<typeof projectInitialFilesRequestSchema>

export const projectInitialFilesResultSchema = z.object({
  /** Most recently modified first. */
  files: z.array(projectFileSchema),
  /** Files in the whole index. */
  fileCount: countSchema,
})
export type ProjectInitialFilesResult = z.infer<typeof projectInitialFilesResultSchema>
