import { useMemo } from 'react'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import type { ListedSpace } from './SpaceList'

/** The spaces with their numbers of files. That of the open one runs ahead while it is scanned. */
export function useListedSpaces({
  project,
  projects,
  projectFileCounts,
  scanning,
  scanProgress,
}: FileManagerViewProps): readonly ListedSpace[] {
  const scanCount = scanning ? scanProgress?.totalSupportedFileCount : 0
  return useMemo(
    () =>
      (projects ?? [project]).map(({ id, name }) => ({
        id,
        name,
        assetCount: (id === project.id && scanCount) || (projectFileCounts?.get(id) ?? 0),
      })),
    [project, projects, projectFileCounts, scanCount],
  )
}
