import { randomUUID } from 'node:crypto'
import { type ScanJobSummary, scanJobSummarySchema } from '../../../contracts/spaces/scanRecords'
import type { ScanWorkerMessage } from './scanMessages'

export function beginSummary(projectId: string): ScanJobSummary {
  return scanJobSummarySchema.parse({
    id: randomUUID(),
    projectId,
    status: 'running',
    phase: 'counting',
    processedCount: 0,
    supportedFileCount: 0,
    countedFileCount: 0,
    countedSupportedFileCount: 0,
    totalFileCount: 0,
    totalSupportedFileCount: 0,
    thumbnailProcessedCount: 0,
    ignoredCount: 0,
    failedCount: 0,
  })
}

/** The job as it stands after a message of its worker. */
export function advanceSummary(summary: ScanJobSummary, message: ScanWorkerMessage): ScanJobSummary {
  switch (message.type) {
    case 'countProgress': {
      const { countedFileCount, countedSupportedFileCount } = message
      return { ...summary, phase: 'counting', countedFileCount, countedSupportedFileCount }
    }
    case 'count': {
      const { totalFileCount, totalSupportedFileCount } = message
      return {
        ...summary,
        phase: 'scanning',
        totalFileCount,
        totalSupportedFileCount,
        countedFileCount: totalFileCount,
        countedSupportedFileCount: totalSupportedFileCount,
      }
    }
    case 'batch': {
      const { supportedFileCount, processedCount, ignoredCount, failedCount } = message
      return {
        ...summary,
        phase: 'scanning',
        processedCount,
        supportedFileCount,
        ignoredCount,
        failedCount,
      }
    }
    case 'indexComplete': {
      const { processedCount, thumbnailProcessedCount, ignoredCount, failedCount } = message
      return {
        ...summary,
        phase: 'generating-previews',
        processedCount,
        thumbnailProcessedCount,
        ignoredCount,
        failedCount,
      }
    }
    case 'thumbnailBatch': {
      const { thumbnailProcessedCount, failedCount } = message
      return { ...summary, phase: 'generating-previews', thumbnailProcessedCount, failedCount }
    }
    case 'knownFiles':
    case 'stamps':
    case 'diskNumbers':
      return summary
    case 'complete': {
      const { processedCount, thumbnailProcessedCount, ignoredCount, failedCount } = message
      return {
        ...summary,
        status: 'completed',
        phase: 'completed',
        processedCount,
        thumbnailProcessedCount,
        ignoredCount,
        failedCount,
      }
    }
    case 'error':
      return { ...summary, status: 'failed', error: message.error }
  }
}
