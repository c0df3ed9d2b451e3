/**
 * Makes the engine ask before this page goes, whether its window closes or it wants to go elsewhere. The main
 * process answers at once; nobody sees the question.
 */
export function guardClose(): void {
  window.addEventListener('beforeunload', (event) => event.preventDefault())
}
