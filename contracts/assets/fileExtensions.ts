/** Every kind of file that a space holds, by its extension. */
export const PROJECT_ASSET_MIME_TYPES: Readonly<Record<string, string>> = {
  '.gif': 'image/gif',
  '.hif': 'image/heif',
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.psd': 'image/vnd.adobe.photoshop',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.tif': 'image/tiff',
  '.tiff': 'image/tiff',
  '.webp': 'image/webp',
  '.dng': 'image/x-adobe-dng',
  '.pdf': 'application/pdf',
  '.glb': 'model/gltf-binary',
  '.gltf': 'model/gltf+json',
  '.obj': 'text/plain',
  '.mtl': 'text/plain',
  '.dae': 'model/vnd.collada+xml',
  '.stl': 'model/stl',
  '.ply': 'application/octet-stream',
  '.3ds': 'application/octet-stream',
  '.bin': 'application/octet-stream',
  '.ktx2': 'image/ktx2',
  '.basis': 'application/octet-stream',
  '.skel': 'application/octet-stream',
  '.bytes': 'application/octet-stream',
  '.atlas': 'text/plain',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.flac': 'audio/flac',
  '.ogg': 'audio/ogg',
  '.fbx': 'application/octet-stream',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
  '.csv': 'text/csv',
  '.json': 'application/json',
  '.yaml': 'application/yaml',
  '.yml': 'application/yaml',
  '.tmj': 'application/json',
  '.ldtk': 'application/json',
  '.tmx': 'application/xml',
  '.tsx': 'application/xml',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
}

export const PROJECT_ASSET_EXTENSIONS: ReadonlySet<string> = new Set(Object.keys(PROJECT_ASSET_MIME_TYPES))

/** What cameras write and browsers can't show. */
export const PROJECT_CAMERA_IMAGE_EXTENSIONS: ReadonlySet<string> = new Set([
  '.dng',
  '.heic',
  '.heif',
  '.hif',
])

/** Pictures that get a size and thumbnails. */
export const PROJECT_RASTER_EXTENSIONS: ReadonlySet<string> = new Set([
  ...PROJECT_CAMERA_IMAGE_EXTENSIONS,
  '.gif',
  '.jpeg',
  '.jpg',
  '.psd',
  '.png',
  '.svg',
  '.tif',
  '.tiff',
  '.webp',
])

/** Lower case, with its dot: ".jpg". Empty when the name has none, as ".hidden" and "README". */
export function pathExtension(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot).toLowerCase() : ''
}

/** These take a path, a file name or an extension alone, with or without its dot. */
export function isProjectRasterExtension(value: string): boolean {
  return PROJECT_RASTER_EXTENSIONS.has(anyExtension(value))
}

export function isProjectCameraImageExtension(value: string): boolean {
  return PROJECT_CAMERA_IMAGE_EXTENSIONS.has(anyExtension(value))
}

export function isProjectPsdExtension(value: string): boolean {
  return anyExtension(value) === '.psd'
}

function anyExtension(value: string): string {
  if (/[/\\]/.test(value) || value.lastIndexOf('.') > 0) return pathExtension(value)
  return (value.startsWith('.') ? value : `.${value}`).toLowerCase()
}
