import type { FileManagerViewProps } from '../../filemanager/FileManagerViewProps'
import { useStore } from '../../shell/store/createStore'
import { CanvasTestView } from '../../workspace/CanvasTestView'
import { appStore } from '../appStore'

/** An open space as a board. */
export function CanvasSpace(host: FileManagerViewProps) {
  const files = useStore(appStore, (state) => state.files)
  const assets = useStore(appStore, (state) => state.assets)
  const isLoading = useStore(appStore, (state) => state.isLoading)
  return <CanvasTestView {...host} files={files} assets={assets} loading={isLoading} />
}
