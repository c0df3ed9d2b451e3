import { useLayoutEffect, useState } from 'react'
import {
  readUserPreferences,
  subscribeUserPreferences,
  type UserPreferences,
  writeUserPreferences,
} from './userPreferences'

/** The user's settings and the way to change them; a component that uses this follows every window's changes. */
export function useUserPreferences() {
  const [preferences, setPreferences] = useState(readUserPreferences)
  useLayoutEffect(() => subscribeUserPreferences(setPreferences), [])
  return [preferences, updatePreferences] as const
}

function updatePreferences(change: Partial<UserPreferences>): void {
  // The component's own subscription brings the new record back.
  writeUserPreferences(change)
}
