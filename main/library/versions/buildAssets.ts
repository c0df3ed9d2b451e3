import {
  type DesktopAsset,
  type DesktopAssetVersion,
  desktopAssetSchema,
} from '../../../contracts/assets/assetRecords'

export type AssetRow = Omit<DesktopAsset, 'versions'>
export type VersionRow = DesktopAssetVersion & { readonly assetId: string }

/** Asset records in the order of the asset rows, each with its versions in the order of the version rows. */
export function buildAssets(assets: readonly AssetRow[], versions: readonly VersionRow[]): DesktopAsset[] {
  const versionsOf = new Map<string, VersionRow[]>(assets.map((asset) => [asset.id, []]))
  for (const version of versions) versionsOf.get(version.assetId)?.push(version)
  return assets.map((asset) => desktopAssetSchema.parse({ ...asset, versions: versionsOf.get(asset.id) }))
}
