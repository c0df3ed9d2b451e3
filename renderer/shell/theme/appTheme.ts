import { useSyncExternalStore } from 'react'
import { type AppTheme, readUserPreferences, subscribeUserPreferences } from '../preferences/userPreferences'

let applicationTheme = readUserPreferences().theme

/**
 * Marks the document with the theme and keeps the mark in step. Called before the first render: components
 * that listen later find the new colours already in place.
 */
export function initializeApplicationTheme(): () => void {
  applyTheme(readUserPreferences().theme)
  return subscribeUserPreferences(({ theme }) => {
    if (theme !== applicationTheme) applyTheme(theme)
  })
}

export function useAppTheme(): AppTheme {
  return useSyncExternalStore(subscribeUserPreferences, getAppTheme)
}

function getAppTheme(): AppTheme {
  return applicationTheme
}

function applyTheme(theme: AppTheme): void {
  applicationTheme = theme
  document.documentElement.dataset.theme = theme
}
