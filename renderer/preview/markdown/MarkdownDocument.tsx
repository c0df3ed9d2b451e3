import { memo, type ReactNode, useMemo } from 'react'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { TextPortion } from '../content/TextPortion'
import { breakLongLines } from '../content/textPortions'
import { gatherMarkdownPortions, type MarkdownPart, readMarkdownText } from './gatherMarkdownPortions'
import './MarkdownDocument.css'
import { parseMarkdownBlocks } from './parseMarkdownBlocks'
import { renderMarkdownInline } from './renderMarkdownInline'

export interface MarkdownDocumentProps {
  readonly text: string
  /** Stands below the text. */
  readonly note: ReactNode
}

export const MarkdownDocument = memo(function MarkdownDocument({ text, note }: MarkdownDocumentProps) {
  useAppLanguage()
  const portions = useMemo(() => gatherMarkdownPortions(parseMarkdownBlocks(breakLongLines(text))), [text])
  return (
    <article className="preview-text-column markdown" aria-label={t('Markdown 文档')}>
      {portions.length === 0 && <p>{t('文件为空')}</p>}
      {portions.map((parts, place) => (
        <TextPortion
          // biome-ignore lint/suspicious/noArrayIndexKey: a text's portions never change their places.
          key={place}
          isFirst={place === 0}
          text={parts.map(({ block }) => readMarkdownText(block)).join('\n')}
          // biome-ignore lint/suspicious/noArrayIndexKey: as above.
          build={() => parts.map((part, index) => <Part key={index} {...part} />)}
        />
      ))}
      {note}
    </article>
  )
})

function Part({ block, before }: MarkdownPart) {
  const className = before > 0 ? 'is-continued' : undefined
  switch (block.kind) {
    case 'heading': {
      const Heading = block.level <= 2 ? 'h2' : 'h3'
      return <Heading>{renderMarkdownInline(block.value)}</Heading>
    }
    case 'paragraph':
      return <p className={className}>{renderMarkdownInline(block.value)}</p>
    case 'quote':
      return <blockquote className={className}>{renderMarkdownInline(block.value)}</blockquote>
    case 'unordered-list':
    case 'ordered-list': {
      const items = block.items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: as above.
        <li key={index}>{renderMarkdownInline(item)}</li>
      ))
      return block.kind === 'ordered-list' ? (
        <ol className={className} start={before + 1}>
          {items}
        </ol>
      ) : (
        <ul className={className}>{items}</ul>
      )
    }
    case 'code':
      return (
        <pre className={className}>
          {block.language && before === 0 && <small>{block.language.toUpperCase()}</small>}
          <code>{block.value}</code>
        </pre>
      )
    case 'rule':
      return <hr />
  }
}
