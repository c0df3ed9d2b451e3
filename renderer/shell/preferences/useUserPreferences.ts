import { useLayoutEffect, useState } from 'react'
import { readUserPreferences, subscribeUserPreferences, writeUserPreferences } from './userPreferences'

/** The user's settings and the way to change them; a component that uses this follows every window's changes. */
export function useUserPreferences() {
  const [preferences, setPreferences] = useState(readUserPreferences)
  useLayoutEffect(() => subscribeUserPreferences(setPreferences), [])
  return [preferences, writeUserPreferences] as const
}
