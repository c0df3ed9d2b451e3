import type { DesktopAsset } from '../../../contracts/assets/assetRecords'
import type { AssetVersionRepository } from './AssetVersionRepository'
import { findReferencedContent } from './resolveReferencedContent'

/** Versions whose bytes are gone: another program has overwritten a file's first content before it was stored. */
export async function listLostVersions(
  repository: AssetVersionRepository,
  contentStoreBaseRoot: string,
  sourceDirectory: string,
  { projectId, versions }: DesktopAsset,
): Promise<string[]> {
  const contents = await Promise.all(
    versions.map(({ contentHash }) =>
      findReferencedContent(repository, contentStoreBaseRoot, projectId, sourceDirectory, contentHash),
    ),
  )
  return versions.filter((_version, index) => !contents[index]).map(({ id }) => id)
}
