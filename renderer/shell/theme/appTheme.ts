import { useSyncExternalStore } from 'react'
import {
  type AppTheme,
  readUserPreferences,
  subscribeUserPreferences,
  type UserPreferences,
} from '../preferences/userPreferences'

/**
 * Marks the document with the theme and keeps the mark in step. Called before the first render: components
 * that listen later find the new colours already in place.
 */
export function initializeApplicationTheme(): () => void {
  markTheme(readUserPreferences())
  return subscribeUserPreferences(markTheme)
}

export function useAppTheme(): AppTheme {
  return useSyncExternalStore(subscribeUserPreferences, () => readUserPreferences().theme)
}

function markTheme({ theme }: UserPreferences): void {
  document.documentElement.dataset.theme = theme
}
