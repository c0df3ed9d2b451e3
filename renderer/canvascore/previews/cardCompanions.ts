import { isAssetAddress } from '../../../contracts/assets/assetAddress'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import type { Picture } from '../media/pictureCaches'

/** A hostile file may ask for any number. */
const MOST_COMPANIONS = 1000

/** For each card or failure, the companions that its file asked for, by address, with their states at that time. */
const companions = new WeakMap<Picture | Error, ReadonlyMap<string, string>>()

/** Differs once the file has changed, is gone or has arrived. */
export function readFileState({ headers }: Response): string {
  return `${headers.get('Last-Modified')} ${headers.get('Content-Length')}`
}

export function noteCompanions(card: Picture | Error, states: unknown): void {
  if (states instanceof Map && states.size <= MOST_COMPANIONS) companions.set(card, states)
}

/** Whether all companions are as they were when the card was drawn, so that it would look or fail the same. */
export async function hasSameCompanions(card: Picture | Error): Promise<boolean> {
  const states = companions.get(card)
  if (!states) return false
  const isSame = async ([address, state]: [string, string]) =>
    isAssetAddress(address) &&
    readFileState(await fetch(loadableAddress(address), { method: 'HEAD' })) === state
  const answers = await Promise.all([...states].map(isSame)).catch(() => [false])
  return !answers.includes(false)
}
