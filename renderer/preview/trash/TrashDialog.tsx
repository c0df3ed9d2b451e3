import { useEffect, useState } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { cancelDelete, confirmDelete, trashStore } from './deleteFiles'
import './TrashDialog.css'

const NAMED_FILES = 4

/** Asks before files go to the trash. */
export function TrashDialog() {
  const targets = useStore(trashStore, ({ question }) => question?.targets)
  const isDeleting = useStore(trashStore, (state) => state.isDeleting)
  const isEnglish = useAppLanguage() === 'en'
  const [asksNoMore, setAsksNoMore] = useState(false)
  const isOpen = targets !== undefined
  useEffect(() => {
    if (isOpen) setAsksNoMore(false)
  }, [isOpen])
  useEffect(() => cancelDelete, [])
  const [first, second] = targets ?? []
  const name = first && getCanvasAssetName(first)
  return (
    <ConfirmDialog
      open={isOpen}
      title={t('移至回收站')}
      description={
        <>
          {second ? (
            t('确认将这 {0} 个文件移至回收站吗？', targets?.length ?? 0)
          ) : (
            <>
              {t('确认将')}
              {isEnglish && ' '}
              <em>{isEnglish ? `“${name}”` : `「${name}」`}</em>
              {isEnglish && ' '}
              {t('移至回收站吗？')}
            </>
          )}
          {t('文件会移至系统回收站，可从回收站恢复。')}
        </>
      }
      confirmLabel={t('移至回收站')}
      confirmVariant="danger"
      confirmLoading={isDeleting}
      cancelDisabled={isDeleting}
      rememberOption={{ checked: asksNoMore, onChange: setAsksNoMore, label: t('记住选择，不再提示') }}
      onConfirm={() => confirmDelete(asksNoMore)}
      onClose={cancelDelete}
    >
      {second &&
        (isDeleting ? <Progress count={targets?.length ?? 0} /> : <FileNames targets={targets ?? []} />)}
    </ConfirmDialog>
  )
}

function Progress({ count }: { readonly count: number }) {
  const doneCount = useStore(trashStore, ({ deletedIds }) => deletedIds.size)
  return (
    <label className="trash-progress even-figures">
      {t('已移至回收站')} {doneCount} / {count}
      <progress value={doneCount} max={count} />
    </label>
  )
}

function FileNames({ targets }: { readonly targets: readonly CanvasImageElement[] }) {
  return (
    <ul className="trash-names">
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
  )
}
