import { UserError } from '../../../contracts/language/UserError'
import type { RelinkProjectResult } from '../../../contracts/spaces/spaceRecords'
import { mainT } from '../application/applicationLanguage'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { validateSourceDirectory } from './checkProjectDirectory'

/** Lets the user say where a space's folder has moved to. */
export async function relinkProject(
  dependencies: IpcHandlerDependencies,
  projectId: string,
): Promise<RelinkProjectResult> {
  const { shell, projectRepository, projectDirectoryWatchService, userDataPath } = dependencies
  projectRepository.requireById(projectId)
  const chosenPath = await shell.dialogs.chooseFolder({
    title: mainT('重新定位项目目录'),
    buttonLabel: mainT('选择目录'),
  })
  if (!chosenPath) return { canceled: true, project: null }

  const sourceDirectory = await validateSourceDirectory(chosenPath, userDataPath)
  const owner = projectRepository.getBySourceDirectory(sourceDirectory)
  if (owner && owner.id !== projectId) throw new UserError('这个目录已属于空间「{0}」', [owner.name])
  const project = projectRepository.updateSourceDirectory(projectId, sourceDirectory)
  if (!project) throw new UserError('项目重定位失败')
  projectDirectoryWatchService.watch(project)
  return { canceled: false, project }
}
