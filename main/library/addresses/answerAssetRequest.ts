import type { DesktopLogger } from '../DesktopLogger'
import type { ProjectFileRepository } from '../files/ProjectFileRepository'
import type { ProjectRepository } from '../spaces/ProjectRepository'
import type { AssetVersionRepository } from '../versions/AssetVersionRepository'

/** What the answers are drawn from. */
export interface AssetRequestSources {
  readonly projects: ProjectRepository
  readonly files: ProjectFileRepository
  readonly versions: AssetVersionRepository
  readonly thumbnailCacheRoot: string
  readonly contentStoreBaseRoot: string
  readonly logger: DesktopLogger
}

export interface AssetFileAnswer {
  readonly path: string
  readonly mimeType: string
  readonly headers: Readonly<Record<string, string>>
}

/** The page sees a failed load; the reason goes to the log. */
export interface AssetFailureAnswer {
  readonly error: number
}

export type AssetRequestAnswer = AssetFileAnswer | AssetFailureAnswer

/** Made once; the answered function takes each requested asset address. Existing thumbnails are answered at once. */
export function answerAssetRequest(
  _sources: AssetRequestSources,
): (address: string) => AssetRequestAnswer | Promise<AssetRequestAnswer> {
  return () => ({ error: -6 })
}
