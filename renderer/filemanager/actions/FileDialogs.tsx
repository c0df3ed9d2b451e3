import { useLayoutEffect, useRef, useState } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { GlassButton } from '../../shell/kit/GlassButton'
import { Input } from '../../shell/kit/Input'
import { Modal } from '../../shell/kit/Modal'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'
import './FileDialogs.css'
import { closeRename, getFileManagerSourceName, submitRename } from './renameFile'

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
  // Before the next key is heard, which belongs to the new name already.
  useLayoutEffect(() => field.current?.select(), [])
  // A refused name is typed anew, and a disabled field has lost the focus.
  useLayoutEffect(() => {
    if (!isRenaming) field.current?.focus()
  }, [isRenaming])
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
