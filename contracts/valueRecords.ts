import * as z from 'zod'

export const projectIdSchema = z.uuid()
export const assetIdSchema = z.uuid()
export const versionIdSchema = z.uuid()

const day = z.regexes.date.source.slice(1, -1)

/** UTC only, as `2026-03-01T08:15:00.000Z`; seconds and their fraction may be missing. */
export const timeSchema = z
  .string()
  .regex(new RegExp(`^${day}T([01]\\d|2[0-3]):[0-5]\\d(:[0-5]\\d(\\.\\d+)?)?Z$`), 'Invalid time')

/** SHA-256 of a file's bytes. */
export const contentHashSchema = z.string().regex(/^[a-f0-9]{64}$/)

export const countSchema = z.int().min(0)
export const ordinalSchema = z.int().positive()

export type ProjectId = z.infer<typeof projectIdSchema>
