import { localizeSystemText } from './t'

/** What went wrong, in the user's language, or else what could not be done. */
export function readErrorText(error: unknown, failure: string): string {
  return error instanceof Error && error.message ? localizeSystemText(error.message) : failure
}
