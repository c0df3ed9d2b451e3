import { useEffect } from 'react'
import { desktopApi } from '../desktopApi'
import { useAppLanguage } from './appLanguage'

/** Tells the document and the main process the language, for menus and the system's dialogs. */
export function ApplicationLanguageSync() {
  const language = useAppLanguage()
  useEffect(() => {
    document.documentElement.lang = language
    desktopApi
      .setAppLanguage(language)
      .catch((error: unknown) => console.error('Unable to synchronize application language', error))
  }, [language])
  return null
}
