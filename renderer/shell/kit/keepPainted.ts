/**
 * Paints a canvas, now and whenever its picture is lost: with the graphics process, all canvases lose theirs. Answers the
 * function that ends this.
 */
export function keepPainted(
  canvas: HTMLCanvasElement | null,
  paint: (canvas: HTMLCanvasElement) => void,
): (() => void) | undefined {
  if (!canvas) return undefined
  const repaint = () => paint(canvas)
  repaint()
  canvas.addEventListener('contextrestored', repaint)
  return () => canvas.removeEventListener('contextrestored', repaint)
}
