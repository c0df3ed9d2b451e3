import {
  extensionsWith,
  PROJECT_CAMERA_IMAGE_EXTENSIONS,
  PROJECT_RASTER_EXTENSIONS,
} from '../../../contracts/assets/fileExtensions'
import { pathExtension } from '../../../contracts/assets/pathParts'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import type { CanvasImageElement } from '../model/canvasElement'
import { getCanvasGameAssetKind, getCanvasModelFormat } from './gameAssets'

// A file can be of several kinds: a skeleton in JSON is a text file too. Callers decide by the order in which they ask.

const shown = extensionsWith('shown')
const drawings = extensionsWith('drawing')
const moving = extensionsWith('moving')
const videos = extensionsWith('video')
const sounds = extensionsWith('audio')
const readable = extensionsWith('readable')
const documents = extensionsWith('document')

/** The text from which an element's kind is read. */
export function getAssetKindSource({ asset, label }: CanvasImageElement): string {
  return asset.sourceRelativePath || asset.originalName || asset.title || label
}

/** Extension of a path, in lower case. A name without a dot is its own extension. */
export function fileExtension(relativePath: string): string {
  const nameStart = Math.max(relativePath.lastIndexOf('/'), relativePath.lastIndexOf('\\')) + 1
  return relativePath.slice(Math.max(nameStart, relativePath.lastIndexOf('.') + 1)).toLowerCase()
}

export function isRasterFile(relativePath: string): boolean {
  return PROJECT_RASTER_EXTENSIONS.has(pathExtension(relativePath))
}

export function isDrawingFile(relativePath: string): boolean {
  return drawings.has(fileExtension(relativePath))
}

export function isCameraFile(relativePath: string): boolean {
  return PROJECT_CAMERA_IMAGE_EXTENSIONS.has(pathExtension(relativePath))
}

/** Answers whether a picture's size is known, so that it can be laid out in its own shape. */
export function hasRasterPreview(file: Pick<ProjectFile, 'relativePath' | 'width' | 'height'>): boolean {
  return Boolean(file.width && file.height) && isRasterFile(file.relativePath)
}

export function isNativePreviewFile(relativePath: string): boolean {
  return shown.has(fileExtension(relativePath))
}

/** Pictures that play, such as GIF; films are not among them. */
export function isMovingPicture(relativePath: string): boolean {
  return moving.has(pathExtension(relativePath).slice(1))
}

export function isVideoFile(relativePath: string): boolean {
  return videos.has(fileExtension(relativePath))
}

export function isAudioFile(relativePath: string): boolean {
  return sounds.has(fileExtension(relativePath))
}

export function isModelFile(relativePath: string): boolean {
  return getCanvasModelFormat(relativePath) !== undefined
}

export function isSpineFile(relativePath: string): boolean {
  return getCanvasGameAssetKind(relativePath) === 'spine'
}

export function isDragonBonesFile(relativePath: string): boolean {
  return getCanvasGameAssetKind(relativePath) === 'dragonbones'
}

/** Answers whether a file is a 3D model or a skeleton. */
export function isGameAssetFile(relativePath: string): boolean {
  return getCanvasGameAssetKind(relativePath) !== 'none'
}

export function isTextFile(relativePath: string): boolean {
  return readable.has(fileExtension(relativePath))
}

export function isDocumentFile(relativePath: string): boolean {
  return documents.has(fileExtension(relativePath))
}

/** Answers whether a file's preview is drawn from the text in it. */
export function isNodeContentFile(relativePath: string): boolean {
  return isTextFile(relativePath) || isDocumentFile(relativePath)
}
