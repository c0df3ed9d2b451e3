import type { DesktopAsset } from '../../contracts/assets/assetRecords'
import type { ProjectFile } from '../../contracts/spaces/fileIndexRecords'
import type { FileManagerViewProps } from '../filemanager/FileManagerViewProps'

/** All that the board's room asks of its host: the same as the file manager, in whose place it stands, and more. */
export interface AssetCanvasRuntime extends FileManagerViewProps {
  /** The records from which the elements were made. */
  readonly files: readonly ProjectFile[]
  readonly assets: readonly DesktopAsset[]
}
