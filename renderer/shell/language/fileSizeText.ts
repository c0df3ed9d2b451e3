import { t } from './t'

const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE
const GIGABYTE = 1024 * MEGABYTE

/** For lists and messages: "820 B", "12 KB", "3.4 MB". */
export function formatFileSize(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined) return t('大小未知')
  if (bytes < KILOBYTE) return `${bytes} B`
  if (bytes < MEGABYTE) return `${Math.round(bytes / KILOBYTE)} KB`
  if (bytes < GIGABYTE) return `${(bytes / MEGABYTE).toFixed(1)} MB`
  return `${(bytes / GIGABYTE).toFixed(1)} GB`
}

/** For one file at a time, with about three figures: "1.5 KB", "312 MB". */
export function formatPreviewFileSize(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined || !Number.isFinite(bytes) || bytes < 0) return '—'
  if (bytes < KILOBYTE) return `${bytes} B`
  const [size, unit] =
    bytes < MEGABYTE
      ? [bytes / KILOBYTE, 'KB']
      : bytes < GIGABYTE
        ? [bytes / MEGABYTE, 'MB']
        : [bytes / GIGABYTE, 'GB']
  return `${size.toFixed(size >= 100 ? 0 : 1)} ${unit}`
}
