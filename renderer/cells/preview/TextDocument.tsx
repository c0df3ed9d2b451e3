import { memo, useEffect, useRef, useState } from 'react'
import { fileExtension, getAssetKindSource } from '../../canvascore/organize/fileKinds'
import {
  fetchTextPreview,
  TEXT_PREVIEW_MAX_BYTES,
  type TextPreview,
} from '../../canvascore/previews/readPreviewText'
import { useLatest } from '../../shell/kit/useLatest'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import '../../preview/view/longDocument.css'
import { RuntimeFrame } from '../../preview/view/RuntimeFrame'
import { MarkdownDocument } from '../markdown/MarkdownDocument'
import type { CellRendererProps } from './showContent'
import { TextPortion } from './TextPortion'
import { cutText } from './textPortions'
import { useReading } from './useReading'
import './TextDocument.css'

/** A text to read: Markdown as a document, everything else as it stands. */
export function TextDocument({ element, name, src, isShown, onReady, onError }: CellRendererProps) {
  useAppLanguage()
  const view = useRef<HTMLDivElement>(null)
  const [preview, setPreview] = useState<TextPreview | null>(null)
  const callbacks = useLatest({ onReady, onError })
  useEffect(() => {
    const reading = new AbortController()
    fetchTextPreview(src, { signal: reading.signal }).then(
      (read) => {
        setPreview(read)
        callbacks.current.onReady()
      },
      () => {
        if (!reading.signal.aborted) callbacks.current.onError()
      },
    )
    return () => reading.abort()
  }, [src, callbacks])

  useReading(view, isShown)
  const extension = fileExtension(getAssetKindSource(element))
  const note = preview?.truncated && (
    <p className="preview-text-note">
      {t('文件较大，仅显示前')} {Math.round(TEXT_PREVIEW_MAX_BYTES / 1024)} KB
    </p>
  )
  return (
    <RuntimeFrame visible={isShown}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
      <div ref={view} className="long-document preview-text" role="document" aria-label={name} tabIndex={0}>
        {preview &&
          (extension === 'md' ? (
            <MarkdownDocument text={preview.text} note={note} />
          ) : (
            <article className="preview-text-column" aria-label={t('文本文件')}>
              {preview.text ? (
                <PlainText text={preview.text} isProse={extension === 'txt'} />
              ) : (
                <p>{t('文件为空')}</p>
              )}
              {note}
            </article>
          ))}
      </div>
    </RuntimeFrame>
  )
}

interface PlainTextProps {
  readonly text: string
  readonly isProse: boolean
}

const PlainText = memo(function PlainText({ text, isProse }: PlainTextProps) {
  return (
    <pre className={isProse ? 'is-prose' : undefined}>
      {cutText(text).map((portion, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text's portions never change their places.
        <TextPortion key={place} text={portion} />
      ))}
    </pre>
  )
})
