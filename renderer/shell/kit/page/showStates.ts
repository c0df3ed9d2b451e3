/** Classes that show a state without a pointer or a keyboard. */
const stateClasses = [
  [/:hover/g, '.kit-hover'],
  [/:active/g, '.kit-active'],
  [/:focus-visible/g, '.kit-focus'],
  [/:focus(?!-)/g, '.kit-typing'],
] as const

/** Repeats each rule about a state for the class that shows it, so that the controls' own styles stay plain. */
export function showStates(): void {
  const repeated = [...document.styleSheets].flatMap((sheet) => [...sheet.cssRules].flatMap(repeatRule))
  const style = document.createElement('style')
  style.textContent = repeated.join('\n')
  document.head.append(style)
}

function repeatRule(rule: CSSRule): string[] {
  if (!(rule instanceof CSSStyleRule)) return []
  const selector = stateClasses.reduce((text, [state, name]) => text.replace(state, name), rule.selectorText)
  return selector === rule.selectorText ? [] : [rule.cssText.replace(rule.selectorText, selector)]
}
