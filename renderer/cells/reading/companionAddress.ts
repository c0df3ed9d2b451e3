import { companionUrl, readAssetAddress } from '../../../contracts/assets/assetAddress'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'

/**
 * The address of a file that another one names, such as a texture or an atlas. It is sought beside the element's file,
 * also while `address` is that of a stored version. A missing one is answered with an empty body and status 204.
 */
export function companionAddress(
  { asset }: CanvasImageElement,
  address: string,
  name: string,
  isNameEnough = false,
): string {
  const path = name.replaceAll('\\', '/')
  // Of a place on the machine that wrote the file, or of one on the network, only the name means anything.
  const isElsewhere = /^(?:[a-z][a-z\d+.-]*:|\/)/i.test(path)
  const places = (asset.sourceRelativePath ?? '').split('/').slice(0, -1)
  for (const step of path.split('/').slice(isElsewhere ? -1 : 0)) {
    if (step === '..') places.pop()
    else if (step !== '.' && step !== '') places.push(step)
  }
  return companionUrl(readAssetAddress(address)?.projectId ?? '', places.join('/'), isNameEnough)
}
