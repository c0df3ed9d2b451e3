import type { ReactNode } from 'react'
import { displayName } from '../../filemanager/sidebar/SpaceHistoryPopover'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { CheckCircle2, FolderTree, Image } from '../../shell/kit/icons'
import { formatCount } from '../../shell/language/countText'
import { t } from '../../shell/language/t'
import { formatVersionTime } from '../../shell/language/timeText'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { workspaceStore } from '../workspaceStore'
import './RestoreSpaceDialog.css'
import { cancelRestore, restoreSpaceVersion } from './spaceHistory'

/** Says what will come back, and what stays, before the space is put back to a kept state. */
export function RestoreSpaceDialog({ host }: { readonly host: AssetCanvasRuntime }) {
  const version = useStore(workspaceStore, (state) => state.pendingRestoreSpaceVersion)
  const isRestoring = useStore(workspaceStore, (state) => state.restoringSpaceVersionId !== null)
  const ordinal = version?.ordinal ?? ''
  return (
    <ConfirmDialog
      open={version !== null}
      title={t('恢复空间 V{0}', ordinal)}
      confirmLabel={`${t('恢复到 V')}${ordinal}`}
      confirmVariant="primary"
      confirmLoading={isRestoring}
      onConfirm={() => restoreSpaceVersion(host)}
      onClose={cancelRestore}
    >
      {version && (
        <div className="restored-space">
          <b>V{ordinal}</b>
          <h3 className="cut-text">{displayName(version)}</h3>
          <time dateTime={version.createdAt}>{formatVersionTime(version.createdAt)}</time>
          <p className="even-figures">
            <Image size={13} aria-hidden="true" />
            {formatCount(version.imageCount)} {t('张图片')}
            <FolderTree size={13} aria-hidden="true" />
            {formatCount(version.groupCount)} {t('个分组')}
          </p>
        </div>
      )}
      <ul className="restored-space-notes">
        <Note>{t('恢复前会先保存当前空间，随时可以返回')}</Note>
        <Note>{t('画布布局和图片版本会恢复，之后导入的文件不会被删除')}</Note>
      </ul>
    </ConfirmDialog>
  )
}

function Note({ children }: { readonly children: ReactNode }) {
  return (
    <li>
      <CheckCircle2 size={14} aria-hidden="true" />
      {children}
    </li>
  )
}
