import { constants } from 'node:fs'
import { access, realpath, stat } from 'node:fs/promises'
import { parse } from 'node:path'
import type { LocalProject } from '../../../contracts/spaces/spaceRecords'
import { isInsideDirectory } from '../../library/contents/resolveProjectAssetPath'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'

/** Answers the real path of a folder that a space may bind. */
export async function validateSourceDirectory(requestedPath: string, userDataPath: string): Promise<string> {
  const directory = await realpath(requestedPath)
  if (!(await stat(directory)).isDirectory()) throw new Error('请选择文件夹')
  if (parse(directory).root === directory) throw new Error('不能绑定系统根目录')
  const userData = await realpath(userDataPath)
  if (isInsideDirectory(userData, directory) || isInsideDirectory(directory, userData)) {
    throw new Error('不能绑定 BriskLoom 数据目录')
  }
  await access(directory, constants.R_OK)
  return directory
}

export function requireProject(
  { projectRepository }: Pick<IpcHandlerDependencies, 'projectRepository'>,
  projectId: string,
): LocalProject {
  const project = projectRepository.getById(projectId)
  if (!project) throw new Error('本地项目不存在')
  return project
}

/** The space's real folder. Disks come and go, so it is checked anew for every request. */
export async function checkProjectDirectory(
  dependencies: Pick<IpcHandlerDependencies, 'projectRepository' | 'userDataPath'>,
  projectId: string,
): Promise<string> {
  const { sourceDirectory } = requireProject(dependencies, projectId)
  return validateSourceDirectory(sourceDirectory, dependencies.userDataPath)
}
