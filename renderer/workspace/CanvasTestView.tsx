import type { DesktopAsset } from '../../contracts/assets/assetRecords'
import type { ProjectFile } from '../../contracts/spaces/fileIndexRecords'
import { CanvasStage } from '../canvas/drawing/CanvasStage'
import { useProjectCanvas } from '../canvas/project/useProjectCanvas'
import type { FileManagerViewProps } from '../filemanager/FileManagerViewProps'
import './CanvasTestView.css'

/** What the board asks of its host: the same as the file manager, which it takes the place of. */
export interface CanvasTestViewProps extends FileManagerViewProps {
  /** The records from which the elements were made. */
  readonly files: readonly ProjectFile[]
  readonly assets: readonly DesktopAsset[]
}

/** An open space as a board. It stays while spaces change. */
export function CanvasTestView(props: CanvasTestViewProps) {
  const { isReady } = useProjectCanvas(props)
  return (
    <div className="canvas-test">
      {isReady && <CanvasStage onPreview={() => {}} />}
      <p className="canvas-test-badge" role="status">
        画布测试 · {props.project.name}
      </p>
    </div>
  )
}
