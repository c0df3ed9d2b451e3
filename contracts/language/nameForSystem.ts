const { navigator, process } = globalThis as {
  readonly navigator?: { readonly platform?: string }
  readonly process?: { readonly platform?: string }
}
const isMac = /^(?:mac|darwin)/i.test(navigator?.platform ?? process?.platform ?? '')

/** All texts name the keys and the file manager of a Mac. Elsewhere people know them by other names. */
export function nameForSystem(text: string, hasMacKeys = isMac): string {
  if (hasMacKeys) return text
  return text
    .replace(/⌘(?=\S)/g, 'Ctrl+')
    .replace(/⇧(?=\S)/g, 'Shift+')
    .replace('⌘', 'Ctrl')
    .replace('⇧', 'Shift')
    .replace(/ ?Finder ?/, '文件管理器')
}
