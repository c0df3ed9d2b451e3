import { readAssetAddress } from '../../../contracts/assets/assetAddress'
import { createStore } from '../../shell/store/createStore'
import type { CanvasNodePreviewKind } from './nodePreviewKind'

/**
 * The kind of those files whose content is another than their name says: by address a skeleton called `hero.json`, which
 * needs its companions, and by content a film that holds only a sound.
 */
export const foundKinds = createStore<Readonly<Record<string, CanvasNodePreviewKind>>>({})

/** The same wherever the file lies: one that is moved while it plays goes on. */
export function getContentKey(source: string): string {
  return readAssetAddress(source)?.revision ?? source
}
