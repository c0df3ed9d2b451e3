import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetExtension } from '../../canvascore/organize/organizeEntry'
import type { IconComponent } from '../../shell/kit/createIcon'
import { Box, File, FileImage, FileText, Film, Image, Music2 } from '../../shell/kit/icons'

const icons = new Map<string, IconComponent>(
  (
    [
      [Image, 'jpg jpeg png gif webp svg tif tiff heic heif dng hif psd'],
      [Film, 'mp4 mov webm'],
      [Music2, 'mp3 wav m4a aac flac ogg'],
      [Box, 'fbx glb gltf obj mtl dae stl ply 3ds'],
      [FileText, 'txt md csv json yaml yml tsx tmj tmx ldtk'],
      [FileImage, 'pdf'],
    ] as const
  ).flatMap(([icon, extensions]) => extensions.split(' ').map((extension) => [extension, icon] as const)),
)

export function FileTypeIcon({ element }: { readonly element: CanvasImageElement }) {
  const Icon = icons.get(getCanvasAssetExtension(element)) ?? File
  return <Icon aria-hidden="true" />
}
