import { type DesktopAsset, desktopAssetSchema } from '../../../contracts/assets/assetRecords'
import type { AssetRow, VersionRow } from './versionRecords'
import type { VersionStatements } from './versionStatements'

/** Asset records in the order of the rows, each with its versions, oldest first. */
export function buildAssets(statements: VersionStatements, assets: readonly AssetRow[]): DesktopAsset[] {
  const versionsOf = new Map<string, VersionRow[]>(assets.map((asset) => [asset.id, []]))
  for (const version of statements.listVersions.all(JSON.stringify([...versionsOf.keys()]))) {
    versionsOf.get(version.assetId)?.push(version)
  }
  return assets.map((asset) => desktopAssetSchema.parse({ ...asset, versions: versionsOf.get(asset.id) }))
}
