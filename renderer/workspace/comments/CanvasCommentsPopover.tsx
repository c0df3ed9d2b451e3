import { type FormEvent, type KeyboardEvent, useState } from 'react'
import type {
  CanvasComment,
  CanvasCommentReply,
  CanvasImageElement,
} from '../../canvascore/model/canvasElement'
import { COMMENT_AUTHOR, getCommentAuthorName } from '../../canvascore/model/comments'
import { CloseButton } from '../../shell/kit/CloseButton'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import { Link2, Send } from '../../shell/kit/icons'
import { ToolButton } from '../../shell/kit/ToolButton'
import { t } from '../../shell/language/t'
import { formatCommentTime } from '../../shell/language/timeText'
import './CanvasCommentsPopover.css'
import { addAssetComment, addAssetReply } from './commentThread'
import { getInitials } from './getInitials'

const MOST_CHARACTERS = 2000

export interface CanvasCommentsPopoverProps {
  readonly element: CanvasImageElement
  readonly comments: readonly CanvasComment[]
  /** The latest comment alone, or all of them with their answers and a field for another one. */
  readonly mode: 'preview' | 'thread'
  onClose(): void
}

export function CanvasCommentsPopover({ element, comments, mode, onClose }: CanvasCommentsPopoverProps) {
  if (comments.length === 0) return null
  return (
    <GlassSurface
      className={`comments comments-${mode}`}
      role="region"
      aria-label={t('{0}的评论', element.asset.title)}
      onPointerDown={(event) => event.stopPropagation()}
    >
      {mode === 'preview' ? (
        <LatestComment comments={comments} />
      ) : (
        <Thread element={element} comments={comments} onClose={onClose} />
      )}
    </GlassSurface>
  )
}

function LatestComment({ comments }: Pick<CanvasCommentsPopoverProps, 'comments'>) {
  const latest = comments.at(-1)
  const replyCount = countReplies(comments)
  if (!latest) return null
  return (
    <>
      <CommentLine entry={latest} isLinked />
      {replyCount > 0 && <footer>{t('{0} 条回复', replyCount)}</footer>}
      {replyCount === 0 && comments.length > 1 && <footer>{t('{0} 条评论', comments.length)}</footer>}
    </>
  )
}

interface CommentLineProps {
  readonly entry: CanvasComment | CanvasCommentReply
  readonly isLinked?: boolean
}

function CommentLine({ entry, isLinked }: CommentLineProps) {
  const name = getCommentAuthorName(entry)
  return (
    <article className="comment">
      <Avatar name={name} avatarUrl={entry.authorAvatarUrl} />
      <div>
        <header>
          <b className="cut-text">{name}</b>
          <time dateTime={entry.createdAt}>{formatCommentTime(entry.createdAt)}</time>
          {isLinked && <Link2 size={13} aria-hidden="true" />}
        </header>
        <p>{entry.body}</p>
      </div>
    </article>
  )
}

function Avatar({ name, avatarUrl }: { readonly name: string; readonly avatarUrl?: string }) {
  return (
    <span className="comment-avatar" title={name}>
      {avatarUrl ? <img src={avatarUrl} alt="" /> : getInitials(name)}
    </span>
  )
}

function Thread({ element, comments, onClose }: Omit<CanvasCommentsPopoverProps, 'mode'>) {
  const [draft, setDraft] = useState('')
  const [replyTarget, setReplyTarget] = useState<string>()
  const send = (event: FormEvent | KeyboardEvent) => {
    event.preventDefault()
    if (!draft.trim()) return
    if (replyTarget) addAssetReply(element, comments, replyTarget, draft)
    else addAssetComment(element, comments, draft)
    setDraft('')
    setReplyTarget(undefined)
  }
  return (
    <>
      <header className="comments-head">
        <h2>{t('评论')}</h2>
        <span className="even-figures">{comments.length + countReplies(comments)}</span>
        <CloseButton aria-label={t('关闭评论')} onClick={onClose} />
      </header>
      <div className="comments-list">
        {comments.map((comment) => (
          <section key={comment.id}>
            <CommentLine entry={comment} />
            {comment.replies?.map((reply) => (
              <div key={reply.id} className="comment-reply">
                <CommentLine entry={reply} />
              </div>
            ))}
            <button type="button" onClick={() => setReplyTarget(comment.id)}>
              {t('回复')}
            </button>
          </section>
        ))}
      </div>
      {replyTarget && (
        <p className="comments-target">
          {t('回复评论')}
          <button type="button" onClick={() => setReplyTarget(undefined)}>
            {t('取消')}
          </button>
        </p>
      )}
      <form className="comments-composer" onSubmit={send}>
        <Avatar name={getCommentAuthorName({ ...COMMENT_AUTHOR, id: '', body: '', createdAt: '' })} />
        <textarea
          rows={1}
          maxLength={MOST_CHARACTERS}
          placeholder={replyTarget ? t('回复...') : t('添加评论...')}
          value={draft}
          onChange={({ target }) => setDraft(target.value)}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && !event.shiftKey) send(event)
          }}
        />
        <ToolButton type="submit" size="sm" icon={Send} aria-label={t('发送评论')} disabled={!draft.trim()} />
      </form>
    </>
  )
}

function countReplies(comments: readonly CanvasComment[]): number {
  return comments.reduce((sum, { replies = [] }) => sum + replies.length, 0)
}
