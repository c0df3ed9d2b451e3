import * as z from 'zod/mini'

// Failed checks then tell what was expected, not only that something was wrong.
z.config(z.locales.en())

/** Answers the checked record: texts trimmed, defaults filled in, unknown keys dropped. Throws what a page can show. */
export function checkValue<Schema extends z.ZodMiniType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  throw new Error(describeProblem(result.error), { cause: result.error })
}

/**
 * The text of the first failed rule that has its own, since pages translate whole messages only. Such texts
 * stand in refinements, whose issues are the "custom" ones.
 */
function describeProblem({ issues }: z.core.$ZodError): string {
  const ownText = issues.find(({ code }) => code === 'custom')?.message
  return ownText ?? issues.map(({ path, message }) => `${path.join('.') || 'value'}: ${message}`).join('; ')
}
