import { GlassButton } from '../../shell/kit/GlassButton'
import { Modal } from '../../shell/kit/Modal'
import { Segments } from '../../shell/kit/Segments'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import './ConflictDialog.css'

/** Asks what becomes of files whose place in the space is taken. */
export function ConflictDialog({ host }: { readonly host: FileManagerViewProps }) {
  const { conflicts = [], choices } = host.importState ?? {}
  const cancel = () => host.onAnswerConflicts(false)
  return (
    <Modal open={conflicts.length > 0} title={t('处理重复文件')} maxWidth={560} onClose={cancel}>
      <p className="conflict-question">{t('这些文件已经在空间中，选择如何处理：')}</p>
      <ul className="conflict-files">
        {conflicts.map(({ fileIndex, name, relativePath }) => (
          <li key={fileIndex}>
            <div>
              <b className="cut-text">{name}</b>
              <span className="cut-text" title={relativePath}>
                {relativePath}
              </span>
            </div>
            <Segments
              label={t('处理 {0}', name)}
              value={choices?.get(fileIndex) ?? 'use-existing'}
              options={[
                { value: 'use-existing', label: t('使用已有') },
                { value: 'keep-both', label: t('保留两者') },
              ]}
              onChange={(action) => host.onChooseForConflict(fileIndex, action)}
            />
          </li>
        ))}
      </ul>
      <footer className="conflict-buttons">
        <GlassButton size="sm" appearance="minimal" onClick={cancel}>
          {t('取消')}
        </GlassButton>
        <GlassButton size="sm" variant="primary" onClick={() => host.onAnswerConflicts(true)}>
          {t('继续导入')}
        </GlassButton>
      </footer>
    </Modal>
  )
}
