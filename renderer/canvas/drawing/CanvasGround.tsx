import type { Context } from 'konva/lib/Context'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { DOT_GRID_SIZE } from '../camera/viewportGeometry'
import { canvasCamera } from '../camera/viewportMotion'

/** On the screen, dots that stand closer would be a veil. */
const LEAST_DISTANCE_PX = 16

/** The dots of the empty board, which show how it moves. */
export function CanvasGround({ theme }: { readonly theme: DrawingTheme }) {
  const draw = ({ _context: context }: Context) => {
    const { live, size } = canvasCamera.getState()
    let distance = DOT_GRID_SIZE * live.scale
    while (distance < LEAST_DISTANCE_PX) distance *= 2
    const first = (offset: number) => ((offset % distance) + distance) % distance
    context.save()
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0)
    context.fillStyle = theme.foreground(0.1)
    for (let y = first(live.y); y < size.height; y += distance) {
      for (let x = first(live.x); x < size.width; x += distance) {
        context.fillRect(Math.round(x), Math.round(y), 1, 1)
      }
    }
    context.restore()
  }
  return <Shape listening={false} sceneFunc={draw} />
}
