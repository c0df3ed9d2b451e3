import type { Context } from 'konva/lib/Context'
import { useMemo } from 'react'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { getCanvasRenderBounds, isCanvasRectInRenderBounds } from '../../canvas/drawing/renderWindow'
import { useDrawingTheme } from '../../shell/theme/useDrawingTheme'
import { useVisibleElements } from '../visibleElements'
import { useSearchMatches } from './searchMatches'

/** World units. */
const MARGIN = 6
const RADIUS = 14
const LINE_WIDTH = 1.5
const DASH = [7, 5]

/** A dashed ring around each picture on the board that the search has found. */
export function SearchHighlightLayer() {
  const matches = useSearchMatches()
  const visible = useVisibleElements()
  const { notice } = useDrawingTheme().colors
  const found = useMemo(() => {
    const ids = new Set(matches.map(({ id }) => id))
    return ids.size === 0 ? [] : visible.filter(({ id }) => ids.has(id))
  }, [matches, visible])
  if (found.length === 0) return null

  const draw = (context: Context) => {
    const { live, size } = canvasCamera.getState()
    const view = getCanvasRenderBounds(live, size, MARGIN)
    context.setAttr('strokeStyle', notice)
    context.setAttr('lineWidth', LINE_WIDTH)
    context.setLineDash(DASH)
    context.beginPath()
    for (const element of found) {
      if (!isCanvasRectInRenderBounds(element, view)) continue
      const { x, y, width, height } = element
      context.roundRect(x - MARGIN, y - MARGIN, width + 2 * MARGIN, height + 2 * MARGIN, RADIUS)
    }
    context.stroke()
  }
  return <Shape sceneFunc={draw} listening={false} perfectDrawEnabled={false} />
}
