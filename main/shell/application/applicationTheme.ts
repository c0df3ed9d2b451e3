import type { DesktopShell } from '../../desktop/DesktopShell'

/** What a window shows until its page has painted: the ground colours of the pages. */
const windowBackgrounds = { dark: '#0c0b0a', light: '#f2eee7' } as const

let theme: keyof typeof windowBackgrounds = 'dark'

/** Takes the page's own text; whatever isn't "light" is dark. */
export function setApplicationTheme(shell: DesktopShell, next: unknown): void {
  theme = next === 'light' ? 'light' : 'dark'
  shell.setAppearance(theme)
}

export function getWindowBackground(): string {
  return windowBackgrounds[theme]
}
