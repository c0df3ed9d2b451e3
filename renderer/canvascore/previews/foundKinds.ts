import { createStore } from '../../shell/store/createStore'
import type { CanvasNodePreviewKind } from './nodePreviewKind'

/** By address, the kind of those files whose content is another than their name says: a skeleton called `hero.json`. */
export const foundKinds = createStore<Readonly<Record<string, CanvasNodePreviewKind>>>({})
