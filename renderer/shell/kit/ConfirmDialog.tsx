import { type ReactNode, useId, useRef } from 'react'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import { Checkbox } from './Checkbox'
import './ConfirmDialog.css'
import { GlassButton, type GlassButtonProps } from './GlassButton'
import { joinClasses } from './joinClasses'
import { Modal, type ModalProps } from './Modal'

export interface ConfirmDialogProps
  extends Pick<
    ModalProps,
    | 'open'
    | 'onClose'
    | 'onAfterClose'
    | 'title'
    | 'ariaLabel'
    | 'children'
    | 'maxWidth'
    | 'className'
    | 'layerClassName'
    | 'showCloseButton'
    | 'buttonAppearance'
  > {
  description?: ReactNode
  confirmLabel?: string
  cancelLabel?: string
  /** Called by the button and by Enter. An action that takes a while shows it through `confirmLoading`. */
  onConfirm(): void
  confirmLoading?: boolean
  confirmDisabled?: boolean
  cancelDisabled?: boolean
  confirmVariant?: GlassButtonProps['variant']
  /** In place of the whole row of buttons; `null` leaves it out. */
  actions?: ReactNode
  bodyClassName?: string
  enableEnterConfirm?: boolean
  rememberOption?: { checked: boolean; onChange(checked: boolean): void; label?: string }
}

/** Asks for one decision. */
export function ConfirmDialog({
  description,
  children,
  confirmLabel,
  cancelLabel,
  onConfirm,
  confirmLoading = false,
  confirmDisabled = false,
  cancelDisabled = false,
  confirmVariant = 'danger',
  buttonAppearance = 'minimal',
  actions,
  bodyClassName,
  enableEnterConfirm = true,
  rememberOption,
  maxWidth = 420,
  ...modal
}: ConfirmDialogProps) {
  useAppLanguage()
  const descriptionId = useId()
  const confirmButton = useRef<HTMLButtonElement>(null)

  const confirmByEnter = (event: KeyboardEvent) => {
    if (!enableEnterConfirm || keepsEnter(event, confirmButton.current)) return false
    // A key still held from what opened the dialog decides nothing.
    if (!event.repeat && !confirmDisabled && !confirmLoading) onConfirm()
    return true
  }

  return (
    <Modal
      {...modal}
      asks
      maxWidth={maxWidth}
      buttonAppearance={buttonAppearance}
      describedBy={description ? descriptionId : undefined}
      firstKeys={{ enter: confirmByEnter }}
    >
      <div className={joinClasses('confirm-dialog', bodyClassName)}>
        {description && (
          <div id={descriptionId} className="confirm-dialog-description">
            {description}
          </div>
        )}
        {children}
        {actions === undefined ? (
          <div className="confirm-dialog-actions">
            {rememberOption && (
              <Checkbox
                checked={rememberOption.checked}
                onChange={rememberOption.onChange}
                label={rememberOption.label ?? t('记住选择')}
                disabled={confirmLoading}
              />
            )}
            <span className="confirm-dialog-buttons">
              <GlassButton
                size="sm"
                appearance={buttonAppearance}
                disabled={cancelDisabled || confirmLoading}
                onClick={modal.onClose}
              >
                {cancelLabel ?? t('取消')}
              </GlassButton>
              <GlassButton
                ref={confirmButton}
                size="sm"
                variant={confirmVariant}
                appearance={buttonAppearance}
                loading={confirmLoading}
                disabled={confirmDisabled}
                onClick={onConfirm}
              >
                {confirmLabel ?? t('确认')}
              </GlassButton>
            </span>
          </div>
        ) : (
          actions
        )}
      </div>
    </Modal>
  )
}

/** Enter belongs to the focused element: another button, or a text of several lines. */
function keepsEnter(event: KeyboardEvent, confirmButton: HTMLElement | null): boolean {
  const focused = document.activeElement
  if (!focused?.closest('[role="dialog"]')) return false
  const button = focused.closest('button')
  // A held key would press that button again and again.
  if (button && button !== confirmButton) return !event.repeat
  return focused instanceof HTMLTextAreaElement || focused.getAttribute('contenteditable') === 'true'
}
