import { PROJECT_ASSET_EXTENSIONS, pathExtension } from '../../../contracts/assets/fileExtensions'

/** Kinds that open in the system's own preview instead of the application's. */
const DESKTOP_SYSTEM_PREVIEW_EXTENSIONS = new Set('.dng .txt .md .csv .json .yaml .yml .docx'.split(' '))

/** Answers whether a dropped file is one that a space holds. */
export function isSupportedAssetFile(file: File): boolean {
  return !isHiddenAssetFile(file) && PROJECT_ASSET_EXTENSIONS.has(pathExtension(file.name))
}

export function isDesktopSystemPreviewFile(path: string): boolean {
  return DESKTOP_SYSTEM_PREVIEW_EXTENSIONS.has(pathExtension(path))
}

export function isHiddenAssetFile(file: File): boolean {
  return isHiddenPath(file.webkitRelativePath || file.name)
}

/** Answers whether a file or any folder above it begins with a dot. */
export function isHiddenPath(path: string): boolean {
  return /(?:^|[\\/])\./.test(path)
}
