import type { DroppedFile } from '../../canvascore/importing/readDroppedFiles'
import { fileExtension } from '../../canvascore/organize/fileKinds'

const CLIPBOARD_IMAGE_EXTENSIONS: ReadonlySet<string> = new Set(
  'gif heic heif hif jpeg jpg png svg tif tiff webp'.split(' '),
)

/** The pictures in a clipboard; nothing of it is for texts. */
export function getClipboardImageFiles(data: DataTransfer | null): DroppedFile[] {
  const items = Array.from(data?.items ?? [])
    .filter((item) => item.kind === 'file')
    .flatMap((item) => item.getAsFile() ?? [])
  const files = items.length > 0 ? items : Array.from(data?.files ?? [])
  return files
    .filter(({ type, name }) => /^image\//i.test(type) || CLIPBOARD_IMAGE_EXTENSIONS.has(fileExtension(name)))
    .map((file) => ({ file, isPasted: true }))
}
