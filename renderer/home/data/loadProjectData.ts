import type { MessageKey } from '../../../contracts/language/english'
import { ProjectFileIndexChangedError } from '../../../contracts/spaces/readProjectPages'
import { appStore, isBeingScanned, isOpenSpace, setFileCount } from '../appStore'
import { getCachedData, type ProjectDataSnapshot, requestProjectDataSnapshot } from './spaceSnapshots'

/** "overtaken": something newer is on its way to the view, or the space has been left. No failure. */
export type LoadOutcome = 'applied' | 'overtaken' | 'failed'

let latestLoad = 0
let runningLoad: Promise<LoadOutcome> | undefined

/** No read that has begun before may change the view any more. */
export function overtakeLoads(): void {
  latestLoad += 1
}

/** Resolves once the latest load has been shown, or has come to nothing. */
export async function waitForLoad(): Promise<void> {
  await runningLoad
}

/** Brings the view of the open space up to date. `showLoading`: the view has nothing to show meanwhile. */
export function loadProjectData(
  projectId: string,
  { showLoading = true }: { readonly showLoading?: boolean } = {},
): Promise<LoadOutcome> {
  runningLoad = load(projectId, showLoading)
  return runningLoad
}

async function load(projectId: string, showLoading: boolean): Promise<LoadOutcome> {
  latestLoad += 1
  const number = latestLoad
  const isWanted = () => number === latestLoad && isOpenSpace(projectId)
  if (isOpenSpace(projectId)) {
    const cached = showLoading ? getCachedData(projectId) : undefined
    if (cached) showSnapshot(projectId, cached)
    appStore.setState({ projectError: '', ...(showLoading && { isLoading: true }) })
  }
  try {
    const snapshot = await requestProjectDataSnapshot(projectId)
    if (!isWanted()) return 'overtaken'
    showSnapshot(projectId, snapshot)
    appStore.setState({ isLoading: false, isPartial: false })
    return 'applied'
  } catch (error) {
    if (!isWanted() || (error as Error).name === 'AbortError') return 'overtaken'
    const hasChanged = error instanceof ProjectFileIndexChangedError
    if (hasChanged && isBeingScanned(projectId)) {
      // The scan that changes the files also has them read again.
      return 'overtaken'
    }
    appStore.setState({
      isLoading: false,
      isPartial: false,
      projectError: hasChanged ? error.message : describeReadFailure(error),
    })
    return 'failed'
  }
}

/** Where the library itself is damaged, nobody needs to look for the space's folder. */
export function describeReadFailure(error: unknown): MessageKey {
  const damaged: MessageKey = '资料库已损坏'
  return (error as Error).message === damaged ? damaged : '空间内容读取失败，请确认目录仍在原位置'
}

function showSnapshot(projectId: string, { files, assets, fileCount }: ProjectDataSnapshot): void {
  appStore.setState({ files, assets })
  // Until a scan has put all files into the index, its own count is the better one.
  if (!isBeingScanned(projectId)) setFileCount(projectId, fileCount)
}
