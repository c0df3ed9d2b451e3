import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { localizeSystemText, t } from '../language/t'
import { AlertCircle, CheckCircle2, X } from './icons'
import { joinClasses } from './joinClasses'
import { useLatest } from './useLatest'
import './MessageToasts.css'

const SHOWN_DURATION = 2800
const LEAVING_DURATION = 260

export interface AppMessage {
  readonly text: string
  readonly tone: 'info' | 'error'
  /** What people try again when it fails: its next message takes the place of the error. */
  readonly attempt?: Attempt
}

export type Attempt = 'rename' | 'delete'

/** Shows a short message, already in the user's language. An error stays until it is closed, or a next attempt has ended. */
export type ShowMessage = (text: string, tone?: AppMessage['tone'], attempt?: Attempt) => void

/** Good news takes the place of earlier good news. Errors wait below each other until they are closed. */
function getPlace({ text, tone }: AppMessage): string {
  return tone === 'info' ? tone : text
}

/** The messages with one more, which may take the place of others. */
export function addMessage(shown: readonly AppMessage[], message: AppMessage): readonly AppMessage[] {
  const isTriedAgain = ({ tone, attempt }: AppMessage) =>
    tone === 'error' && attempt !== undefined && attempt === message.attempt
  const messages = shown.filter((earlier) => !isTriedAgain(earlier))
  const index = messages.findIndex((earlier) => getPlace(earlier) === getPlace(message))
  return index < 0 ? [...messages, message] : messages.with(index, message)
}

export interface MessageToastsProps {
  readonly messages: readonly AppMessage[]
  /** The message has left the window. */
  onClose(message: AppMessage): void
}

/** Short messages at the top of the window, beside its content, since what fails in a dialog is told above it. */
export function MessageToasts({ messages, onClose }: MessageToastsProps) {
  const column = useRef<HTMLDivElement>(null)
  // What else stands at the top of the window makes room for them.
  useEffect(() => {
    if (!column.current) return
    const { style } = document.documentElement
    const resizes = new ResizeObserver(([entry]) => {
      style.setProperty('--messages-height', `${entry?.contentRect.height ?? 0}px`)
    })
    resizes.observe(column.current)
    return () => resizes.disconnect()
  }, [])
  return createPortal(
    <div ref={column} className="message-toasts">
      {messages.map((message) => (
        <MessageToast key={getPlace(message)} message={message} onClose={onClose} />
      ))}
    </div>,
    document.body,
  )
}

interface MessageToastProps {
  readonly message: AppMessage
  /** The message has left the window. */
  onClose(message: AppMessage): void
}

/** A short message. Good news leaves by itself, an error stays until it is closed. */
function MessageToast({ message, onClose }: MessageToastProps) {
  const { text, tone } = message
  const [leaving, setLeaving] = useState<AppMessage>()
  const [isHeld, setHeld] = useState(false)
  // A newer message keeps the toast of one that was about to leave.
  const isLeaving = leaving === message
  const latest = useLatest(message)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same text again changes nothing, another one starts anew.
  useEffect(() => {
    if (isLeaving) {
      const timer = setTimeout(() => onClose(latest.current), LEAVING_DURATION)
      return () => clearTimeout(timer)
    }
    if (tone === 'error' || isHeld) return
    const timer = setTimeout(() => setLeaving(latest.current), SHOWN_DURATION)
    return () => clearTimeout(timer)
  }, [text, tone, onClose, isHeld, isLeaving])
  return (
    <div
      className={joinClasses('message-toast', `message-toast-${tone}`, isLeaving && 'message-toast-leaving')}
      role={tone === 'error' ? 'alert' : 'status'}
      style={{ '--leaving': `${LEAVING_DURATION}ms` } as CSSProperties}
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
    >
      {tone === 'error' ? (
        <AlertCircle size={16} aria-hidden="true" />
      ) : (
        <CheckCircle2 size={16} aria-hidden="true" />
      )}
      {/* The key lets each new text come in. */}
      <span key={text}>{localizeSystemText(text)}</span>
      {tone === 'error' && (
        <button type="button" aria-label={t('关闭提示')} onClick={() => setLeaving(message)}>
          <X size={12} aria-hidden="true" />
        </button>
      )}
    </div>
  )
}
