import * as z from 'zod'
import { projectFileSchema } from '../spaces/fileIndexRecords'
import { countSchema, projectIdSchema } from '../valueRecords'
import { desktopAssetSchema } from './assetRecords'
import { isSafeFileName, isSafeProjectPath } from './safePath'

const MAX_PATH_LENGTH = 2000

/** Names a file that exists, so it is never trimmed: " a.png" and "a.png" are two files. */
export const safeRelativePathSchema = z
  .string()
  .refine((path) => path.length <= MAX_PATH_LENGTH && isSafeProjectPath(path, false), '素材路径无效')

/** The empty text is the space's own folder. */
const safeTargetFolderSchema = z
  .string()
  .trim()
  .refine((path) => path.length <= MAX_PATH_LENGTH && isSafeProjectPath(path, true), '目标分组路径无效')

/** Also what save-as and reveal-in-folder take; they ignore `openWithApp`. */
export const openSystemPreviewRequestSchema = z.object({
  projectId: projectIdSchema,
  sourceRelativePath: safeRelativePathSchema,
  /** Path or name of an application; without it the system's default opens the file. */
  openWithApp: z.string().trim().min(1).max(255).optional(),
})
export type OpenSystemPreviewRequest = z.infer<typeof openSystemPreviewRequestSchema>

export const openSystemPreviewResultSchema = z.object({ opened: z.literal(true) })
export type OpenSystemPreviewResult = z.infer<typeof openSystemPreviewResultSchema>

export const revealAssetInFolderResultSchema = z.object({ revealed: z.literal(true) })
export type RevealAssetInFolderResult = z.infer<typeof revealAssetInFolderResultSchema>

export const saveAssetAsResultSchema = z.object({
  saved: z.boolean(),
  fileName: z.string().optional(),
})
export type SaveAssetAsResult = z.infer<typeof saveAssetAsResultSchema>

export const saveAssetsAsRequestSchema = z.object({
  projectId: projectIdSchema,
  sourceRelativePaths: z.array(safeRelativePathSchema).min(1).max(10_000),
})
export type SaveAssetsAsRequest = z.infer<typeof saveAssetsAsRequestSchema>

export const saveAssetsAsResultSchema = z.object({
  canceled: z.boolean(),
  saved: countSchema,
  /** Copies that failed. */
  skipped: countSchema,
})
export type SaveAssetsAsResult = z.infer<typeof saveAssetsAsResultSchema>

export const deleteSourceFileRequestSchema = z.object({
  projectId: projectIdSchema,
  sourceRelativePath: safeRelativePathSchema,
})
export type DeleteSourceFileRequest = z.infer<typeof deleteSourceFileRequestSchema>

export const deleteSourceFileResultSchema = z.object({
  deleted: z.literal(true),
  sourceRelativePath: z.string().min(1),
})
export type DeleteSourceFileResult = z.infer<typeof deleteSourceFileResultSchema>

export const renameSourceFileRequestSchema = z.object({
  projectId: projectIdSchema,
  sourceRelativePath: safeRelativePathSchema,
  newName: z
    .string()
    .trim()
    .refine((name) => name.length <= 255 && isSafeFileName(name), '文件名无效'),
})
export type RenameSourceFileRequest = z.infer<typeof renameSourceFileRequestSchema>

export const renameSourceFileResultSchema = z.object({
  renamed: z.literal(true),
  /** The new path. */
  sourceRelativePath: z.string().min(1),
})
export type RenameSourceFileResult = z.infer<typeof renameSourceFileResultSchema>

export const moveProjectAssetRequestSchema = z.object({
  projectId: projectIdSchema,
  sourceRelativePath: safeRelativePathSchema,
  targetFolderPath: safeTargetFolderSchema,
})
export type MoveProjectAssetRequest = z.infer<typeof moveProjectAssetRequestSchema>

export const moveProjectAssetResultSchema = z.object({
  file: projectFileSchema,
  asset: desktopAssetSchema.nullable(),
})
export type MoveProjectAssetResult = z.infer<typeof moveProjectAssetResultSchema>

export const imageAppInfoSchema = z.object({
  name: z.string().min(1),
  /** A data address, or the empty text when there is no icon. */
  iconUrl: z.string().default(''),
  path: z.string().min(1).optional(),
})
export type ImageAppInfo = z.infer<typeof imageAppInfoSchema>
