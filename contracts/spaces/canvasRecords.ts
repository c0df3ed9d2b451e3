import * as z from 'zod'
import { projectIdSchema, timeSchema } from '../valueRecords'

/** The board as JSON text; only the pages look inside. */
export const canvasPayloadSchema = z.string().max(50_000_000)

export const projectCanvasDocumentSchema = z.object({
  projectId: projectIdSchema,
  payload: canvasPayloadSchema,
  updatedAt: timeSchema,
})
export type ProjectCanvasDocument = z.infer<typeof projectCanvasDocumentSchema>

export const saveProjectCanvasRequestSchema = z.object({
  projectId: projectIdSchema,
  payload: canvasPayloadSchema,
})
export type SaveProjectCanvasRequest = z.infer<typeof saveProjectCanvasRequestSchema>
