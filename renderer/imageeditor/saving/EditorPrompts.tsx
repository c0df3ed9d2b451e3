import { type KeyboardEvent, useEffect, useRef } from 'react'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { GlassButton } from '../../shell/kit/GlassButton'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { editorStore } from '../editorStore'
import { discard, keepEditing } from './closeEditor'
import { executeSave } from './saveEdit'

/** The two questions of the editor: how to save, and whether to leave without. */
export function EditorPrompts() {
  useAppLanguage()
  const { prompt, savingMode } = useStore(editorStore, (state) => state)
  const close = () => {
    if (!savingMode) keepEditing()
  }
  return (
    <>
      <ConfirmDialog
        open={prompt === 'save'}
        title={t('保存修改')}
        description={t('覆盖原图后仍可在版本历史中恢复。')}
        actions={<SaveButtons onCancel={close} />}
        confirmLoading={savingMode !== null}
        onConfirm={() => void executeSave('overwrite')}
        onClose={close}
      />
      <ConfirmDialog
        open={prompt === 'discard'}
        title={t('放弃编辑？')}
        description={t('未保存的编辑会丢失，确定退出编辑吗？')}
        cancelLabel={t('继续编辑')}
        confirmLabel={t('放弃修改')}
        confirmLoading={savingMode !== null}
        onConfirm={discard}
        onClose={close}
      />
    </>
  )
}

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 }

function SaveButtons({ onCancel }: { onCancel(): void }) {
  const savingMode = useStore(editorStore, (state) => state.savingMode)
  const row = useRef<HTMLDivElement>(null)
  const overwrite = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    const frame = requestAnimationFrame(() => overwrite.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [])
  const step = (event: KeyboardEvent) => {
    const steps = STEPS[event.key]
    if (!steps) return
    event.preventDefault()
    const buttons = [...(row.current?.querySelectorAll('button') ?? [])]
    const next = buttons.indexOf(document.activeElement as HTMLButtonElement) + steps
    buttons.at(next % buttons.length)?.focus()
  }
  const isSaving = savingMode !== null
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows only move between its buttons.
    <div ref={row} className="confirm-dialog-buttons" onKeyDown={step}>
      <GlassButton size="sm" appearance="minimal" disabled={isSaving} onClick={onCancel}>
        {t('取消')}
      </GlassButton>
      <GlassButton
        size="sm"
        disabled={isSaving}
        loading={savingMode === 'new_asset'}
        onClick={() => void executeSave('new_asset')}
      >
        {t('另存为新图')}
      </GlassButton>
      <GlassButton
        ref={overwrite}
        size="sm"
        variant="accent"
        disabled={isSaving}
        loading={savingMode === 'overwrite'}
        onClick={() => void executeSave('overwrite')}
      >
        {t('覆盖原图')}
      </GlassButton>
    </div>
  )
}
