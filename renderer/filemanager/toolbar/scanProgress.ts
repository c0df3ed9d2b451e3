import type { ScanJobSummary } from '../../../contracts/spaces/scanRecords'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'

export interface Progress {
  readonly label: string
  readonly done: number
  /** 0 while nobody knows how much there is to do. */
  readonly total: number
  /** In place of both numbers. */
  readonly count?: string
}

/** How far the import has come, which the user waits for, or else the scan. */
export function readProgress(host: FileManagerViewProps): Progress | null {
  const { importState } = host
  if (!importState) return readScanProgress(host)
  const label = importState.phase === 'preparing' ? t('准备导入') : t('正在导入')
  return { label, done: importState.done, total: importState.total }
}

/** How far the scan has come, as long as the host lets it be seen. */
export function readScanProgress({
  scanning,
  scanProgress,
  scanProgressVisible = true,
}: Pick<FileManagerViewProps, 'scanning' | 'scanProgress' | 'scanProgressVisible'>): Progress | null {
  if (!scanning || !scanProgress || !scanProgressVisible) return null
  return { label: getPhaseLabel(scanProgress.phase), ...getFileManagerScanProgress(scanProgress) }
}

export function getFileManagerScanProgress(job: ScanJobSummary): { done: number; total: number } {
  switch (job.phase) {
    case 'counting':
      return { done: job.countedFileCount, total: job.totalFileCount }
    case 'scanning':
      return { done: job.processedCount, total: job.totalFileCount }
    case 'generating-previews':
      return { done: job.thumbnailProcessedCount, total: job.totalSupportedFileCount }
    case 'completed': {
      const total = job.totalSupportedFileCount || job.totalFileCount
      return { done: total, total }
    }
  }
}

function getPhaseLabel(phase: ScanJobSummary['phase']): string {
  if (phase === 'counting') return t('正在统计目录')
  return phase === 'generating-previews' ? t('正在生成预览') : t('正在同步目录')
}
