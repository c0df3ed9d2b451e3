import { useEffect, useRef, useState } from 'react'
import { AlertCircle, CheckCircle2, X } from '../../shell/kit/icons'
import { joinClasses } from '../../shell/kit/joinClasses'
import { localizeSystemText, t } from '../../shell/language/t'
import type { AppMessage } from '../appStore'
import './MessageToast.css'

const SHOWN_DURATION = 2800
const LEAVING_DURATION = 260

export interface MessageToastProps {
  readonly text: string
  readonly tone: AppMessage['tone']
  /** It has left the window. */
  onClose(): void
}

/** A short message. Good news leaves by itself, an error stays until it is closed. */
export function MessageToast({ text, tone, onClose }: MessageToastProps) {
  const [isLeaving, setLeaving] = useState(false)
  const [isHeld, setHeld] = useState(false)
  const latestOnClose = useRef(onClose)
  useEffect(() => {
    latestOnClose.current = onClose
  })
  useEffect(() => {
    if (isLeaving) {
      const timer = setTimeout(() => latestOnClose.current(), LEAVING_DURATION)
      return () => clearTimeout(timer)
    }
    if (tone === 'error' || isHeld) return
    const timer = setTimeout(() => setLeaving(true), SHOWN_DURATION)
    return () => clearTimeout(timer)
  }, [tone, isHeld, isLeaving])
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
      <span className="cut-text">{localizeSystemText(text)}</span>
      {tone === 'error' && (
        <button type="button" aria-label={t('关闭提示')} onClick={() => setLeaving(true)}>
          <X size={12} aria-hidden="true" />
        </button>
      )}
    </div>
  )
}
