import { memo, type ReactNode } from 'react'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import './MarkdownDocument.css'
import { type MarkdownBlock, parseMarkdownBlocks } from './parseMarkdownBlocks'
import { renderMarkdownInline } from './renderMarkdownInline'

export interface MarkdownDocumentProps {
  readonly text: string
  /** Stands below the text. */
  readonly note: ReactNode
}

export const MarkdownDocument = memo(function MarkdownDocument({ text, note }: MarkdownDocumentProps) {
  useAppLanguage()
  const blocks = parseMarkdownBlocks(text)
  return (
    <article className="preview-text-column markdown" aria-label={t('Markdown 文档')}>
      {blocks.length === 0 && <p>{t('文件为空')}</p>}
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text's blocks never change their places.
        <Block key={index} block={block} />
      ))}
      {note}
    </article>
  )
})

function Block({ block }: { readonly block: MarkdownBlock }) {
  switch (block.kind) {
    case 'heading': {
      const Heading = block.level <= 2 ? 'h2' : 'h3'
      return <Heading>{renderMarkdownInline(block.value)}</Heading>
    }
    case 'paragraph':
      return <p>{renderMarkdownInline(block.value)}</p>
    case 'quote':
      return <blockquote>{renderMarkdownInline(block.value)}</blockquote>
    case 'unordered-list':
    case 'ordered-list': {
      const List = block.kind === 'ordered-list' ? 'ol' : 'ul'
      return (
        <List>
          {block.items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above.
            <li key={index}>{renderMarkdownInline(item)}</li>
          ))}
        </List>
      )
    }
    case 'code':
      return (
        <pre>
          {block.language && <small>{block.language.toUpperCase()}</small>}
          <code>{block.value}</code>
        </pre>
      )
    case 'rule':
      return <hr />
  }
}
