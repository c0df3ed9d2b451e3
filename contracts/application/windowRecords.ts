import * as z from 'zod'
import { projectIdSchema } from '../valueRecords'

export const windowStateSchema = z.object({
  maximized: z.boolean(),
  fullScreen: z.boolean(),
})
export type WindowState = z.infer<typeof windowStateSchema>

export const nativeCreateSpaceButtonBoundsSchema = z.object({
  visible: z.boolean(),
  x: z.number(),
  y: z.number(),
  width: z.number().positive().max(1000),
  height: z.number().positive().max(500),
})
export type NativeCreateSpaceButtonBounds = z.infer<typeof nativeCreateSpaceButtonBoundsSchema>

/** The order of the fields is the order in which the native add-on reads them. */
export const nativeProjectCardSchema = z.object({
  id: projectIdSchema,
  visible: z.boolean(),
  x: z.number(),
  y: z.number(),
  width: z.number().positive().max(1000),
  height: z.number().positive().max(500),
  title: z.string().max(200),
  meta: z.string().max(200),
  time: z.string().max(200),
  paletteIndex: z.int().min(0).max(1000),
})
export type NativeProjectCard = z.infer<typeof nativeProjectCardSchema>

export const nativeProjectCardsSchema = z.array(nativeProjectCardSchema).max(100)
export type NativeProjectCards = z.infer<typeof nativeProjectCardsSchema>

export const openPreviewWindowRequestSchema = z.object({
  projectId: projectIdSchema,
  elementId: z.string().trim().min(1).max(255),
})
export type OpenPreviewWindowRequest = z.infer<typeof openPreviewWindowRequestSchema>

export const openPreviewWindowResultSchema = z.object({ opened: z.literal(true) })
export type OpenPreviewWindowResult = z.infer<typeof openPreviewWindowResultSchema>

/** Counts how often a preview window has been reused, so that a late close cannot hit its next picture. */
export const previewWindowGenerationSchema = z.int().min(0)
export type PreviewWindowGeneration = z.infer<typeof previewWindowGenerationSchema>

export const previewWindowOpenEventSchema = openPreviewWindowRequestSchema.extend({
  generation: previewWindowGenerationSchema,
})
export type PreviewWindowOpenEvent = z.infer<typeof previewWindowOpenEventSchema>

/** A page that names no tab sends no request at all. */
export const openSettingsWindowRequestSchema = z.object({ tab: z.string().trim().optional() }).optional()
export type OpenSettingsWindowRequest = z.infer<typeof openSettingsWindowRequestSchema>

export const openSettingsWindowResultSchema = z.object({ opened: z.literal(true) })
export type OpenSettingsWindowResult = z.infer<typeof openSettingsWindowResultSchema>
