import { useEffect, useRef, useState } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { GlassButton } from '../../shell/kit/GlassButton'
import { Input } from '../../shell/kit/Input'
import { Modal } from '../../shell/kit/Modal'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'
import { confirmDelete, type FileScene } from './deleteFiles'
import './FileDialogs.css'
import { closeRename, getFileManagerSourceName, submitRename } from './renameFile'

const NAMED_FILES = 4

/** Asks before files go to the trash. */
export function DeleteFilesDialog(scene: FileScene) {
  const targets = useStore(fileManagerStore, (state) => state.deleteTargets)
  const isDeleting = useStore(fileManagerStore, (state) => state.isDeleting)
  const isEnglish = useAppLanguage() === 'en'
  const [asksNoMore, setAsksNoMore] = useState(false)
  const isOpen = targets.length > 0
  useEffect(() => {
    if (isOpen) setAsksNoMore(false)
  }, [isOpen])
  const [first] = targets
  const close = () => {
    if (!isDeleting) fileManagerStore.setState({ deleteTargets: [] })
  }
  return (
    <ConfirmDialog
      open={isOpen}
      title={t('移至回收站')}
      description={
        <>
          {targets.length === 1 && first ? (
            <>
              {t('确认将')}
              {isEnglish && ' '}
              <em>{isEnglish ? `“${getCanvasAssetName(first)}”` : `「${getCanvasAssetName(first)}」`}</em>
              {isEnglish && ' '}
              {t('移至回收站吗？')}
            </>
          ) : (
            t('确认将这 {0} 个文件移至回收站吗？', targets.length)
          )}
          {t('文件会移至系统回收站，可从回收站恢复。')}
        </>
      }
      confirmLabel={t('移至回收站')}
      confirmVariant="danger"
      confirmLoading={isDeleting}
      cancelDisabled={isDeleting}
      rememberOption={{ checked: asksNoMore, onChange: setAsksNoMore, label: t('记住选择，不再提示') }}
      onConfirm={() => confirmDelete(scene, asksNoMore)}
      onClose={close}
    >
      {targets.length > 1 && (
        <ul className="file-dialog-names">
          {targets.slice(0, NAMED_FILES).map((element) => (
            <li key={element.id} className="cut-text" title={getCanvasAssetName(element)}>
              {getCanvasAssetName(element)}
            </li>
          ))}
          {targets.length > NAMED_FILES && (
            <li>
              {t('以及其他')} {targets.length - NAMED_FILES} {t('个文件')}
            </li>
          )}
        </ul>
      )}
    </ConfirmDialog>
  )
}

export function RenameFileDialog({ host }: { readonly host: FileManagerViewProps }) {
  const target = useStore(fileManagerStore, (state) => state.renameTarget)
  return (
    <Modal open={target !== null} title={t('重命名文件')} maxWidth={420} onClose={closeRename}>
      {target && <RenameFile key={target.id} target={target} host={host} />}
    </Modal>
  )
}

function RenameFile({ target, host }: { readonly target: CanvasImageElement; host: FileManagerViewProps }) {
  const isRenaming = useStore(fileManagerStore, (state) => state.isRenaming)
  const [name, setName] = useState(() => getFileManagerSourceName(target))
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // The dialog takes the focus first.
    const frame = requestAnimationFrame(() => {
      field.current?.focus()
      field.current?.select()
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <form
      className="file-dialog-form"
      onSubmit={(event) => {
        event.preventDefault()
        void submitRename(host, name)
      }}
    >
      <Input
        ref={field}
        id="file-name"
        label={t('文件名')}
        hint={t('文件会保留在当前文件夹，不能与已有文件重名。')}
        value={name}
        disabled={isRenaming}
        spellCheck={false}
        autoComplete="off"
        onChange={({ target }) => setName(target.value)}
      />
      <footer>
        <GlassButton size="sm" appearance="minimal" disabled={isRenaming} onClick={closeRename}>
          {t('取消')}
        </GlassButton>
        <GlassButton size="sm" type="submit" variant="primary" loading={isRenaming} disabled={!name.trim()}>
          {t('保存')}
        </GlassButton>
      </footer>
    </form>
  )
}
