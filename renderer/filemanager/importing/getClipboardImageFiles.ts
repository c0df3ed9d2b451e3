import type { DroppedFile } from '../../canvascore/importing/readDroppedFiles'
import { fileExtension } from '../../canvascore/organize/fileKinds'

const CLIPBOARD_IMAGE_EXTENSIONS: ReadonlySet<string> = new Set(
  'gif heic heif hif jpeg jpg png svg tif tiff webp'.split(' '),
)

/** The pictures in a clipboard that were copied as pixels; other content is ignored. */
export function getClipboardImageFiles(data: DataTransfer): DroppedFile[] {
  return Array.from(data.files, (file) => ({ file, isPasted: true })).filter(
    ({ file: { type, name } }) =>
      /^image\//i.test(type) || CLIPBOARD_IMAGE_EXTENSIONS.has(fileExtension(name)),
  )
}
