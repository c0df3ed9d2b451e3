import { assetUrl, historyAssetUrl } from '../../../contracts/assets/assetAddress'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import {
  fileExtension,
  hasRasterPreview,
  isAudioFile,
  isGameAssetFile,
  isModelFile,
  isNativePreviewFile,
  isNodeContentFile,
  isPsdFile,
  isRasterFile,
  isVideoFile,
} from '../organize/fileKinds'
import { filePlaceholderDataUrl } from './filePlaceholder'

/** What a file in its present state shows as its picture. */
export function originalAssetUrl(projectId: string, file: ProjectFile): string {
  const path = file.relativePath
  if (!file.contentHash) return ''
  if (isVideoFile(path)) return assetUrl(projectId, file, 'original', 'video')
  if (fileExtension(path) === 'gif') return assetUrl(projectId, file, 'original')
  if (isPsdFile(path)) return assetUrl(projectId, file, 'preview')
  return hasRasterPreview(file) ? assetUrl(projectId, file, 'original') : filePlaceholderDataUrl(path)
}

/** What thumbnails and previews of a file in its present state are drawn from. */
export function currentPreviewUrl(projectId: string, file: ProjectFile): string {
  const path = file.relativePath
  if (isRasterFile(path)) return assetUrl(projectId, file, 'canvas')
  if (isAudioFile(path)) return assetUrl(projectId, file, 'original', 'audio')
  if (isModelFile(path)) return assetUrl(projectId, file, 'original', 'model')
  if (isGameAssetFile(path) || isNativePreviewFile(path) || isNodeContentFile(path)) {
    return assetUrl(projectId, file, 'original')
  }
  return filePlaceholderDataUrl(path)
}

/** What a stored version shows as its picture. */
export function historyCanvasUrl(projectId: string, contentHash: string, path: string): string {
  if (isVideoFile(path)) return historyAssetUrl(projectId, contentHash, 'original', 'video')
  if (!isRasterFile(path)) return filePlaceholderDataUrl(path)
  return historyAssetUrl(projectId, contentHash, isPsdFile(path) ? 'preview' : 'original')
}

/** What previews of a stored version are drawn from. Its address has no extension, so it names the kind. */
export function historyPreviewUrl(projectId: string, contentHash: string, path: string): string {
  if (isAudioFile(path)) return historyAssetUrl(projectId, contentHash, 'original', 'audio')
  if (isModelFile(path)) return historyAssetUrl(projectId, contentHash, 'original', 'model')
  if (fileExtension(path) === 'pdf') return historyAssetUrl(projectId, contentHash, 'original', 'pdf')
  if (isGameAssetFile(path) || isNativePreviewFile(path) || isNodeContentFile(path)) {
    return historyAssetUrl(projectId, contentHash, 'original')
  }
  return isRasterFile(path) ? historyAssetUrl(projectId, contentHash, 'canvas') : filePlaceholderDataUrl(path)
}
