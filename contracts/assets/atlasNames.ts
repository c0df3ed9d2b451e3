import { pathName } from './pathParts'
/** The names that the atlas of a skeleton can have, the likeliest first. */
export function getAtlasNames(skeletonPath: string): string[] {
  const name = pathName(skeletonPath)
  const stem = name.replace(/\.skel\.bytes$/i, '').replace(/\.(?:skel|json)$/i, '')
  const stems = new Set([stem, stem.replace(/-(?:pro|ess)$/i, '')])
  return [...stems].flatMap((start) =>
    ['.atlas', '-pma.atlas', '.atlas.txt', '-pma.atlas.txt'].map((end) => start + end),
  )
}

/** The names without an ending that the texture of a DragonBones skeleton can have, the likeliest first. */
export function getTextureStems(skeletonPath: string): string[] {
  const name = pathName(skeletonPath)
  const stem = name.replace(/(?:_ske|_skeleton)?\.json$/i, '')
  return [`${stem}_tex`, `${stem}_texture`, stem]
}
