type Test = (value: unknown) => boolean

/** A test for each field of a record, so that the compiler asks for that of a new one. */
export type RecordTests<Item> = { readonly [Field in keyof Required<Item>]: Test }

/** For fields that may hold anything, since whoever reads them copes with it. */
export const isAnything: Test = () => true

export const isText: Test = (value) => typeof value === 'string'
export const isFilledText: Test = (value) => typeof value === 'string' && value.length > 0
export const isBody: Test = (value) => typeof value === 'string' && value.trim().length > 0
export const isFiniteNumber: Test = (value) => Number.isFinite(value)
export const isPositive: Test = (value) => isFiniteNumber(value) && (value as number) > 0
export const isShare: Test = (value) =>
  isFiniteNumber(value) && (value as number) >= 0 && (value as number) <= 1
export const isCount: Test = (value) => Number.isInteger(value) && (value as number) >= 0
export const isOrdinal: Test = (value) => Number.isInteger(value) && (value as number) > 0

export function isOneOf(...values: readonly string[]): Test {
  return (value) => values.includes(value as string)
}

/** Stored boards leave out a field without a value; a null in its place is a fault. */
export function isAbsentOr(test: Test): Test {
  return (value) => value === undefined || test(value)
}

export function isListOf(test: Test): Test {
  return (value) => Array.isArray(value) && value.every(test)
}

/** Answers whether a value is an object whose fields pass their tests. Further fields do no harm. */
export function isRecordOf(value: unknown, tests: Readonly<Record<string, Test>>): boolean {
  if (typeof value !== 'object' || value === null) return false
  return Object.entries(tests).every(([field, test]) => test((value as Record<string, unknown>)[field]))
}
