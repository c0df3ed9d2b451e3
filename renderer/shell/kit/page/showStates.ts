/** What shows a state without a pointer or a keyboard. */
const stateMarks = [
  [/:hover/g, '.kit-hover'],
  [/:active/g, '.kit-active'],
  [/:focus-visible/g, ':is(.kit-focus, [data-kit-focus])'],
  [/:focus(?!-)/g, '.kit-typing'],
] as const

/** Repeats each rule about a state for the mark that shows it, so that the controls' own styles stay plain. */
export function showStates(): void {
  const repeated = [...document.styleSheets].flatMap((sheet) => [...sheet.cssRules].flatMap(repeatRule))
  const style = document.createElement('style')
  style.textContent = repeated.join('\n')
  document.head.append(style)
}

function repeatRule(rule: CSSRule): string[] {
  if (rule instanceof CSSMediaRule && matchMedia(rule.conditionText).matches) {
    return [...rule.cssRules].flatMap(repeatRule)
  }
  if (!(rule instanceof CSSStyleRule)) return []
  const selector = stateMarks.reduce((text, [state, mark]) => text.replace(state, mark), rule.selectorText)
  return selector === rule.selectorText ? [] : [rule.cssText.replace(rule.selectorText, selector)]
}
