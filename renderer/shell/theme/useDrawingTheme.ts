import { useMemo } from 'react'
import { useAppTheme } from './appTheme'

/** Makes colours for a canvas, which cannot read the style sheets' variables. */
export interface DrawingTheme {
  foreground(alpha: number): string
  panel(alpha: number): string
}

export function useDrawingTheme(): DrawingTheme {
  const theme = useAppTheme()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the style sheet answers with the theme's colours.
  return useMemo(() => {
    const styles = getComputedStyle(document.documentElement)
    return {
      foreground: createColorMaker(styles.getPropertyValue('--theme-foreground-rgb')),
      panel: createColorMaker(styles.getPropertyValue('--theme-panel-rgb')),
    }
  }, [theme])
}

function createColorMaker(variable: string) {
  const channels = variable.trim().split(/\s+/).join(',')
  return (alpha: number) => `rgba(${channels},${toPlainDecimal(alpha)})`
}

/** Very small numbers would print as "1e-7", which is no colour. */
function toPlainDecimal(alpha: number): string {
  return String(Number(alpha.toFixed(6)))
}
