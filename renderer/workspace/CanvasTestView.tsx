import { useLayoutEffect } from 'react'
import type { DesktopAsset } from '../../contracts/assets/assetRecords'
import type { ProjectFile } from '../../contracts/spaces/fileIndexRecords'
import { resetCanvas } from '../canvas/document/canvasDocument'
import { CanvasStage } from '../canvas/drawing/CanvasStage'
import { computeTidyPositions } from '../canvascore/layout/computeTidyPositions'
import { buildOrganizeEntries } from '../canvascore/organize/buildOrganizeEntries'
import type { FileManagerViewProps } from '../filemanager/FileManagerViewProps'
import './CanvasTestView.css'

/** What the board asks of its host: the same as the file manager, which it takes the place of. */
export interface CanvasTestViewProps extends FileManagerViewProps {
  /** The records from which the elements were made. */
  readonly files: readonly ProjectFile[]
  readonly assets: readonly DesktopAsset[]
}

/** An open space as a board. It stays while spaces change. */
export function CanvasTestView({ project, elements }: CanvasTestViewProps) {
  useLayoutEffect(() => {
    const layout = { mode: 'equal-height', size: 'small' } as const
    const places = computeTidyPositions(elements, buildOrganizeEntries(elements), { layout, maxWidth: 1300 })
    resetCanvas({
      files: new Map(elements.map((element) => [element.id, element])),
      elements: elements.map((element) => ({ ...element, ...places.get(element.id) })),
      edges: [],
      removedIds: new Set(),
    })
  }, [elements])
  return (
    <div className="canvas-test">
      <CanvasStage onPreview={() => {}} />
      <p className="canvas-test-badge" role="status">
        画布测试 · {project.name}
      </p>
    </div>
  )
}
