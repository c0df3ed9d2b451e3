import * as z from 'zod'
import { projectFileSchema } from '../spaces/fileIndexRecords'
import { assetIdSchema, countSchema, projectIdSchema, timeSchema } from '../valueRecords'
import { desktopAssetSchema } from './assetRecords'

export const IMPORT_TRANSFER_FILE_MAX_BYTES = 100 * 1024 * 1024
export const IMPORT_TRANSFER_REQUEST_MAX_BYTES = 500 * 1024 * 1024
export const IMPORT_REQUEST_MAX_FILES = 100

const fileIndexSchema = z
  .int()
  .min(0)
  .max(IMPORT_REQUEST_MAX_FILES - 1)

export const importAssetFileSchema = z
  .object({
    name: z.string().trim().min(1).max(255),
    /** Place inside a dropped folder, as the page tells it; the import makes it safe. */
    relativePath: z.string().trim().min(1).max(2000).optional(),
    createdAt: timeSchema.optional(),
    modifiedAt: timeSchema.optional(),
    /** Where the main process can read the file itself; `data` is then not needed. */
    sourcePath: z.string().min(1).max(4096).optional(),
    data: z
      .instanceof(Uint8Array)
      .refine(
        ({ byteLength }) => byteLength > 0 && byteLength <= IMPORT_TRANSFER_FILE_MAX_BYTES,
        '图片大小必须在 100MB 以内',
      )
      .optional(),
  })
  .refine((file) => file.data !== undefined || file.sourcePath !== undefined, {
    message: '导入文件缺少本地路径或文件内容',
    path: ['data'],
  })
export type ImportAssetFile = z.infer<typeof importAssetFileSchema>

export const importFilesSchema = z.object({
  files: z.array(importAssetFileSchema).min(1).max(IMPORT_REQUEST_MAX_FILES),
})
export type ImportFiles = z.infer<typeof importFilesSchema>

export const inspectProjectAssetImportRequestSchema = importFilesSchema
  .extend({
    projectId: projectIdSchema,
    /** One inspection may span several requests: the reply to the first names it. */
    preflightId: z.uuid().optional(),
  })
  .superRefine(validateImportSize)
export type InspectProjectAssetImportRequest = z.infer<typeof inspectProjectAssetImportRequestSchema>

export const importConflictResolutionSchema = z.object({
  /** Place of the file in the request's `files`. */
  fileIndex: fileIndexSchema,
  action: z.enum(['use-existing', 'keep-both']),
  /** The taken path as the inspection told it. */
  relativePath: z.string().min(1).max(2000).optional(),
})
export type ImportConflictResolution = z.infer<typeof importConflictResolutionSchema>

export const importProjectAssetsRequestSchema = importFilesSchema
  .extend({
    projectId: projectIdSchema,
    preflightId: z.uuid().optional(),
    /** Makes the one file a new version of this asset. */
    targetAssetId: assetIdSchema.optional(),
    note: z.string().trim().max(1000).optional(),
    /** True spares the import from looking for conflicts again. */
    conflictsInspected: z.boolean().default(false),
    conflictResolutions: z.array(importConflictResolutionSchema).max(IMPORT_REQUEST_MAX_FILES).default([]),
  })
  .refine((request) => request.targetAssetId === undefined || request.files.length === 1, {
    message: '每次只能为一个素材添加一个版本',
    path: ['files'],
  })
  .superRefine(validateImportSize)
export type ImportProjectAssetsRequest = z.infer<typeof importProjectAssetsRequestSchema>

export const projectAssetImportConflictSchema = z.object({
  fileIndex: fileIndexSchema,
  name: z.string().min(1),
  /** The path inside the space that is taken. */
  relativePath: z.string().min(1),
  incomingSize: countSchema,
  existingSize: countSchema.nullable(),
  existingModifiedAt: timeSchema.nullable(),
  sameContent: z.boolean(),
})
export type ProjectAssetImportConflict = z.infer<typeof projectAssetImportConflictSchema>

export const projectAssetImportInspectionResultSchema = z.object({
  conflicts: z.array(projectAssetImportConflictSchema),
  preflightId: z.uuid().optional(),
})
export type ProjectAssetImportInspectionResult = z.infer<typeof projectAssetImportInspectionResultSchema>

export const projectAssetImportFailureSchema = z.object({
  name: z.string(),
  message: z.string(),
})
export type ProjectAssetImportFailure = z.infer<typeof projectAssetImportFailureSchema>

export const projectAssetImportResultSchema = z.object({
  /** Imported files, and those kept by "use-existing". */
  files: z.array(projectFileSchema),
  assets: z.array(desktopAssetSchema),
  failures: z.array(projectAssetImportFailureSchema),
  /** Hidden files left out. */
  skipped: countSchema,
  /** Not empty means that nothing was imported: the user decides first. */
  conflicts: z.array(projectAssetImportConflictSchema),
})
export type ProjectAssetImportResult = z.infer<typeof projectAssetImportResultSchema>

function validateImportSize({ files }: ImportFiles, context: z.RefinementCtx): void {
  const bytes = files.reduce((sum, file) => sum + (file.data?.byteLength ?? 0), 0)
  if (bytes > IMPORT_TRANSFER_REQUEST_MAX_BYTES) {
    context.addIssue({ code: 'custom', message: '单次导入不能超过 500MB', path: ['files'] })
  }
}
