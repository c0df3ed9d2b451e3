import { type FileKind, fileKindOf } from '../../../contracts/assets/fileExtensions'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetKindSource } from '../../canvascore/organize/fileKinds'
import type { IconComponent } from '../../shell/kit/createIcon'
import { Box, File, FileImage, FileText, Film, Image, Music2 } from '../../shell/kit/icons'

const icons: Readonly<Record<FileKind, IconComponent>> = {
  image: Image,
  video: Film,
  audio: Music2,
  '3d': Box,
  'game-asset': File,
  pdf: FileImage,
  text: FileText,
  document: FileText,
  other: File,
}

export function FileTypeIcon({ element }: { readonly element: CanvasImageElement }) {
  const Icon = icons[fileKindOf(getAssetKindSource(element))]
  return <Icon aria-hidden="true" />
}
