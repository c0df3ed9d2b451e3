import { useEffect } from 'react'
import { useStore } from '../../shell/store/createStore'
import { App, type AppProps } from '../App'
import { appStore } from '../appStore'
import { openProject } from '../spaces/openProject'

export interface DeveloperAppProps extends Required<AppProps> {
  /** The space to open first. Where it doesn't exist, the first one opens. */
  readonly projectId: string | null
}

/** The main window as developers can ask for it: open spaces show a view that nobody else gets to see yet. */
export function DeveloperApp({ projectId, SpaceView }: DeveloperAppProps) {
  const projectsLoaded = useStore(appStore, (state) => state.projectsLoaded)
  useEffect(() => {
    const { projects } = appStore.getState()
    const project = projects.find(({ id }) => id === projectId) ?? projects[0]
    if (projectsLoaded && project) void openProject(project)
  }, [projectsLoaded, projectId])
  return <App SpaceView={SpaceView} />
}
