import { useEffect, useState } from 'react'
import { AlertCircle, CheckCircle2, X } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { localizeSystemText, t } from '../../shell/language/t'
import type { AppMessage } from '../appStore'
import './MessageToast.css'

const SHOWN_DURATION = 2800
const LEAVING_DURATION = 260

export interface MessageToastProps {
  readonly message: AppMessage
  /** The message has left the window. */
  onClose(message: AppMessage): void
}

/** A short message. Good news leaves by itself, an error stays until it is closed. */
export function MessageToast({ message, onClose }: MessageToastProps) {
  const { text, tone } = message
  const [leaving, setLeaving] = useState<AppMessage>()
  const [isHeld, setHeld] = useState(false)
  // A newer message keeps the toast of one that was about to leave.
  const isLeaving = leaving === message
  useEffect(() => {
    if (isLeaving) {
      const timer = setTimeout(onClose, LEAVING_DURATION, message)
      return () => clearTimeout(timer)
    }
    if (message.tone === 'error' || isHeld) return
    const timer = setTimeout(setLeaving, SHOWN_DURATION, message)
    return () => clearTimeout(timer)
  }, [message, onClose, isHeld, isLeaving])
  return (
    <div
      className={joinClasses('message-toast', `message-toast-${tone}`, isLeaving && 'message-toast-leaving')}
      role={tone === 'error' ? 'alert' : 'status'}
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
    >
      {tone === 'error' ? (
        <AlertCircle size={16} aria-hidden="true" />
      ) : (
        <CheckCircle2 size={16} aria-hidden="true" />
      )}
      {/* The key lets each new text come in. */}
      <span key={text} className="cut-text">
        {localizeSystemText(text)}
      </span>
      {tone === 'error' && (
        <button type="button" aria-label={t('关闭提示')} onClick={() => setLeaving(message)}>
          <X size={12} aria-hidden="true" />
        </button>
      )}
    </div>
  )
}
