import type { MessageKey } from '../../../contracts/language/english'
import { UserError } from '../../../contracts/language/UserError'
import type { CanvasAssetVersion, CanvasImageElement } from './canvasElement'

/** The version whose content the element shows. */
export function getWorkingAssetVersion({ asset }: CanvasImageElement): CanvasAssetVersion {
  const working = asset.versions.find((version) => version.id === asset.workingVersionId)
  return orFail(working ?? asset.versions.at(-1), '资产缺少工作版本')
}

/** The version that the user accepted last. */
export function getConfirmedAssetVersion({ asset }: CanvasImageElement): CanvasAssetVersion {
  const confirmed = asset.versions.find((version) => version.id === asset.confirmedVersionId)
  return orFail(confirmed ?? asset.versions[0], '资产缺少确认版本')
}

/** The version that waits for the user's decision, if one does. */
export function getPendingAssetVersion(element: CanvasImageElement): CanvasAssetVersion | undefined {
  const working = getWorkingAssetVersion(element)
  const pending = element.asset.versions.find((version) => version.state === 'pending')
  if (pending) return pending
  return working.id === getConfirmedAssetVersion(element).id ? undefined : working
}

function orFail(version: CanvasAssetVersion | undefined, message: MessageKey): CanvasAssetVersion {
  if (!version) throw new UserError(message)
  return version
}
