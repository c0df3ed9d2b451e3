import { mkdir, realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type {
  MoveProjectAssetRequest,
  MoveProjectAssetResult,
} from '../../../contracts/assets/fileActionRecords'
import { isInsideDirectory } from '../../library/contents/resolveProjectAssetPath'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { checkProjectDirectory } from '../spaces/checkProjectDirectory'
import { moveIndexedFile } from './moveIndexedFile'
import { resolveFileInside, toLogicalPath, toRelativePath } from './resolveSourceFile'

/** Moves a file into another folder of its space, which is made when it doesn't exist. */
export async function moveProjectAsset(
  dependencies: IpcHandlerDependencies,
  { projectId, sourceRelativePath, targetFolderPath }: MoveProjectAssetRequest,
): Promise<MoveProjectAssetResult> {
  const { projectFileRepository, assetVersionRepository } = dependencies
  const root = await checkProjectDirectory(dependencies, projectId)
  const sourcePath = toLogicalPath(sourceRelativePath)
  const file = projectFileRepository.getByRelativePath(projectId, sourcePath)
  if (!file) throw new Error('素材文件不存在，请先同步目录')
  await resolveFileInside(root, sourcePath)

  const targetFolder = await ensureFolderInside(root, toLogicalPath(targetFolderPath))
  const targetPath = toRelativePath(root, join(targetFolder, basename(sourcePath)))
  if (targetPath === sourcePath) {
    const source = assetVersionRepository.getSourceIndex(projectId, sourcePath)
    return { file, asset: source && assetVersionRepository.getById(source.assetId) }
  }

  const assetId = await moveIndexedFile(dependencies, projectId, root, sourcePath, targetPath)
  if (assetId === false) throw new Error('目标分组中已有同名文件')
  const movedFile = projectFileRepository.getByRelativePath(projectId, targetPath)
  if (!movedFile) throw new Error('素材索引更新失败')
  return { file: movedFile, asset: assetId === null ? null : assetVersionRepository.getById(assetId) }
}

/** Step by step, so that nothing is made behind a link that leads out of the space. */
async function ensureFolderInside(root: string, logicalPath: string): Promise<string> {
  let folder = root
  for (const name of logicalPath.split('/').filter(Boolean)) {
    const next = join(folder, name)
    await mkdir(next, { recursive: true })
    folder = await realpath(next)
    if (!isInsideDirectory(root, folder)) throw new Error('目标分组超出项目目录')
  }
  return folder
}
