/** What the reader of a document sees as chosen: not a lone line break, nor what was chosen in a field before. */
export function readChosenText(): string {
  const selection = getSelection()
  const content = document.querySelector('.long-document')
  const text = content && selection?.containsNode(content, true) ? String(selection) : ''
  return text.trim() ? text : ''
}
