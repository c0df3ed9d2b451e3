import type { DesktopAsset } from '../../../contracts/assets/assetRecords'
import { UserError } from '../../../contracts/language/UserError'
import type {
  CreateProjectSpaceVersionRequest,
  ProjectSpaceVersion,
  RestoreProjectSpaceVersionResult,
} from '../../../contracts/spaces/spaceVersionRecords'
import type { ProjectAssetImportService } from '../importing/ProjectAssetImportService'
import type { ProjectRepository } from '../spaces/ProjectRepository'
import type { AssetVersionRepository } from '../versions/AssetVersionRepository'
import type { ProjectVersionRepository } from './ProjectVersionRepository'

interface AssetChange {
  readonly assetId: string
  readonly targetVersionId: string
  readonly originalVersionId: string
}

/** Saves and restores the state of a whole space: its canvas and the confirmed version of every asset. */
export class ProjectVersionService {
  constructor(
    private readonly projects: ProjectRepository,
    private readonly assets: AssetVersionRepository,
    private readonly versions: ProjectVersionRepository,
    private readonly imports: Pick<ProjectAssetImportService, 'applyVersion' | 'validateVersionForApply'>,
  ) {}

  list(projectId: string): ProjectSpaceVersion[] {
    this.projects.requireById(projectId)
    return this.versions.list(projectId)
  }

  create({ projectId, payload, name }: CreateProjectSpaceVersionRequest): ProjectSpaceVersion {
    this.projects.requireById(projectId)
    // The version comes first: it refuses a damaged payload, which must not replace the canvas either.
    const version = this.versions.create({ projectId, payload, name, kind: 'manual' })
    this.projects.saveCanvas(projectId, payload)
    return version
  }

  /** Puts canvas and source files back; the state of before is kept as a version of its own. */
  async restore(projectId: string, versionId: string): Promise<RestoreProjectSpaceVersionResult> {
    this.projects.requireById(projectId)
    const { version: target, payload, assetVersionMap } = this.versions.get(projectId, versionId)
    const changes = await this.#planChanges(projectId, assetVersionMap)
    const keptCanvas = this.#keepCanvas(projectId)

    const begun: AssetChange[] = []
    try {
      for (const change of changes) {
        begun.push(change)
        await this.imports.applyVersion(change.assetId, change.targetVersionId)
      }
      // It may have been saved again meanwhile.
      this.#keepCanvas(projectId, keptCanvas)
      const version = this.versions.create({
        projectId,
        payload,
        name: `恢复到 V${target.ordinal}`,
        kind: 'restore',
        restoredFromVersionId: target.id,
      })
      const assets = this.assets.list(projectId)
      // Last, so that a failure finds the canvas as it was.
      return { canvas: this.projects.saveCanvas(projectId, payload), version, assets }
    } catch (cause) {
      const isUndone = await this.#undo(begun)
      throw new UserError(
        isUndone ? '空间恢复失败，当前状态已还原' : '空间恢复中断，请使用“恢复前的状态”重新恢复',
        [],
        { cause },
      )
    }
  }

  /** Checks everything that the restore will need, the way back included, before anything changes. */
  async #planChanges(
    projectId: string,
    assetVersionMap: Readonly<Record<string, string>>,
  ): Promise<AssetChange[]> {
    const assets = new Map(this.assets.list(projectId).map((asset) => [asset.id, asset]))
    const changes: AssetChange[] = []
    for (const [assetId, targetVersionId] of Object.entries(assetVersionMap)) {
      const asset = assets.get(assetId)
      if (!asset) throw new UserError('空间版本中的部分图片已不在当前空间，无法完整恢复')
      if (asset.confirmedVersionId === targetVersionId && !this.#isOverwritten(asset)) continue
      await this.imports.validateVersionForApply(assetId, targetVersionId)
      changes.push({ assetId, targetVersionId, originalVersionId: await this.#findWayBack(asset) })
    }
    return changes
  }

  /** Whether the file holds something else than the confirmed version: an edit that nobody has confirmed. */
  #isOverwritten({ projectId, sourceRelativePath, versions, confirmedVersionId }: DesktopAsset): boolean {
    if (versions.length < 2) return false
    const confirmed = versions.find(({ id }) => id === confirmedVersionId)
    return (
      this.assets.getSourceIndex(projectId, sourceRelativePath)?.sourceContentHash !== confirmed?.contentHash
    )
  }

  /** The version that the source file holds now, which is often an edit that nobody has confirmed yet. */
  async #findWayBack(asset: DesktopAsset): Promise<string> {
    const { id, projectId, sourceRelativePath, versions, confirmedVersionId } = asset
    const source = this.assets.getSourceIndex(projectId, sourceRelativePath)
    const held = versions.findLast((version) => version.contentHash === source?.sourceContentHash)
    const heldVersionId = held?.id ?? confirmedVersionId
    try {
      await this.imports.validateVersionForApply(id, heldVersionId)
      return heldVersionId
    } catch {
      // Damaged files are a reason to restore a space; the confirmed version then has to do.
      await this.imports.validateVersionForApply(id, confirmedVersionId)
      return confirmedVersionId
    }
  }

  /** Saves the canvas as a version of its own, unless that was done before; answers what is kept now. */
  #keepCanvas(projectId: string, keptCanvas?: string): string | undefined {
    const payload = this.projects.loadCanvas(projectId)?.payload
    if (payload !== undefined && payload !== keptCanvas) {
      this.versions.create({ projectId, payload, name: '恢复前的状态', kind: 'auto' })
    }
    return payload
  }

  /** Goes on after a failure, to put back as much as possible; false when something could not be put back. */
  async #undo(begun: readonly AssetChange[]): Promise<boolean> {
    let isUndone = true
    for (const { assetId, originalVersionId } of begun.toReversed()) {
      try {
        await this.imports.applyVersion(assetId, originalVersionId)
      } catch {
        isUndone = false
      }
    }
    return isUndone
  }
}
