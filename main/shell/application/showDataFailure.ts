import type { MessageKey } from '../../../contracts/language/english'
import { translate } from '../../../contracts/language/translate'
import { translateSystemMessage } from '../../../contracts/language/translateSystemMessage'
import type { DesktopShell } from '../../desktop/DesktopShell'
import { describeFailure, isLibraryDamaged } from '../../library/describeFailure'
import { errorMessage } from '../../library/errorMessage'

const DAMAGED_LIBRARY: MessageKey =
  '{0} 中的资料库已损坏。图片没有受到影响。请退出 BriskLoom，并将整个文件夹移到别处：下次启动时会新建一个资料库，已保存的版本仍在旧文件夹中。'

/**
 * Tells in a box what keeps the application from its data, since few people see what a process writes. In both
 * languages: perhaps no page has told yet which one the user reads.
 */
export async function showDataFailure(shell: DesktopShell, error: unknown): Promise<void> {
  const { name, paths, dialogs } = shell
  const reason = describeFailure(error)
  const texts = (['zh-CN', 'en'] as const).map((language) => {
    if (isLibraryDamaged(error)) return translate(language, DAMAGED_LIBRARY, [paths.userData])
    const parameters = [paths.userData, translateSystemMessage(language, reason)]
    return translate(language, '无法打开 {0} 中的数据：{1}', parameters)
  })
  // What only the engine's start knows is told in its own words.
  const message = reason ? texts.join('\n\n') : errorMessage(error)
  // The box may lack its program, or open on a display that nobody sees.
  if (reason) process.stderr.write(`${message}\n`)
  await dialogs.showMessage({ kind: 'error', title: name, message }).catch(() => {})
}
