import { isModelBuffer } from '../../../contracts/assets/companions'
import { resolveReferencedContent } from '../../library/versions/resolveReferencedContent'
import type { IpcHandlerDependencies } from '../openLibrary'
import { findCompanions } from './findCompanions'

/** Before a model gets an earlier version back, gives its buffers the content that was saved with that version. */
export async function restoreBuffers(
  dependencies: IpcHandlerDependencies,
  root: string,
  assetId: string,
  versionId: string,
): Promise<void> {
  const { assetVersionRepository: versions, contentStoreBaseRoot, projectAssetImportService } = dependencies
  const { projectId, sourceRelativePath, contentHash } = versions.getVersionForApply(assetId, versionId)
  const isInPlace = versions.getSourceState(assetId)?.contentHash === contentHash
  if (isInPlace || !sourceRelativePath.toLowerCase().endsWith('.gltf')) return
  const place = [versions, contentStoreBaseRoot, projectId, root, contentHash] as const
  const { path } = await resolveReferencedContent(...place)
  const companions = await findCompanions(dependencies, root, { projectId, sourceRelativePath }, path)
  const model = { relativePath: sourceRelativePath, contentHash }
  for (const { relativePath } of companions.filter(({ relativePath }) => isModelBuffer(relativePath))) {
    const saved = versions.findSavedWith(projectId, relativePath, model)
    if (!saved || versions.getSourceState(saved.assetId)?.contentHash === saved.contentHash) continue
    await projectAssetImportService.applyVersion(saved.assetId, saved.versionId, undefined, true)
  }
}
