import type { FileManagerViewProps } from './FileManagerViewProps'

/** The screen of an open space. */
export function FileManagerView({ project }: FileManagerViewProps) {
  return <main>{project.name}</main>
}
