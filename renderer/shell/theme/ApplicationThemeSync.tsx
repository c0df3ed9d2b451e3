import { useEffect } from 'react'
import { desktopApi } from '../desktopApi'
import { useAppTheme } from './appTheme'

/** Tells the main process the theme, for what the system draws around the page. */
export function ApplicationThemeSync() {
  const theme = useAppTheme()
  useEffect(() => {
    desktopApi
      .setAppTheme(theme)
      .catch((error: unknown) => console.error('Unable to synchronize desktop theme', error))
  }, [theme])
  return null
}
