import * as z from 'zod'

export const projectIdSchema = z.uuid()
export const assetIdSchema = z.uuid()
export const versionIdSchema = z.uuid()

/** UTC only, as `2026-03-01T08:15:00.000Z`. */
export const timeSchema = z.iso.datetime()

/** SHA-256 of a file's bytes. */
export const contentHashSchema = z.string().regex(/^[a-f0-9]{64}$/)

export const countSchema = z.int().min(0)
export const ordinalSchema = z.int().positive()

export type ProjectId = z.infer<typeof projectIdSchema>
