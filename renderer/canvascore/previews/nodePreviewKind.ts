import type { CanvasImageElement } from '../model/canvasElement'
import {
  fileExtension,
  isAudioFile,
  isDocumentFile,
  isDragonBonesFile,
  isModelFile,
  isSpineFile,
  isTextFile,
} from '../organize/fileKinds'

/** How the small picture of a file that has none of its own is drawn. */
export type CanvasNodePreviewKind =
  'fbx' | 'model' | 'spine' | 'dragonbones' | 'pdf' | 'text' | 'docx' | 'audio' | 'none'

/** The first that holds decides: a skeleton in JSON is a text file too. */
const rules: readonly (readonly [CanvasNodePreviewKind, (name: string) => boolean])[] = [
  ['fbx', (name) => fileExtension(name) === 'fbx'],
  ['model', isModelFile],
  ['spine', isSpineFile],
  ['dragonbones', isDragonBonesFile],
  ['pdf', (name) => fileExtension(name) === 'pdf'],
  ['text', isTextFile],
  ['docx', isDocumentFile],
  ['audio', isAudioFile],
]

export function getCanvasNodePreviewKind({ asset, label }: CanvasImageElement): CanvasNodePreviewKind {
  const name = asset.originalName || asset.sourceRelativePath || asset.title || label
  return rules.find(([, holds]) => holds(name))?.[0] ?? 'none'
}
