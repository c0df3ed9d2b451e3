import { updateElement } from '../../canvas/document/canvasDocument'
import type { CanvasComment, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { COMMENT_AUTHOR, getAssetComments } from '../../canvascore/model/comments'
import { generateId } from '../../canvascore/model/generateId'

export function addAssetComment(element: CanvasImageElement, body: string): void {
  writeComments(element, [...getAssetComments(element), write('comment', body)])
}

/** Answers to answers stand in the same list as those to the comment. */
export function addAssetReply(element: CanvasImageElement, answeredId: string, body: string): void {
  const comments = getAssetComments(element)
  const hasAnswered = ({ id, replies }: CanvasComment) =>
    id === answeredId || (replies?.some((reply) => reply.id === answeredId) ?? false)
  const root = comments.find(hasAnswered)
  const answered = root?.id === answeredId ? root : root?.replies?.find(({ id }) => id === answeredId)
  if (!root || !answered) return
  const reply = { ...write('reply', body), parentId: answered.id, replyToAuthorName: answered.authorName }
  writeComments(
    element,
    comments.map((comment) =>
      comment === root ? { ...comment, replies: [...(comment.replies ?? []), reply] } : comment,
    ),
  )
}

function write(kind: 'comment' | 'reply', body: string): CanvasComment {
  return { ...COMMENT_AUTHOR, id: generateId(kind), body: body.trim(), createdAt: new Date().toISOString() }
}

/** An older note is the first of the comments from now on. */
function writeComments({ id, asset }: CanvasImageElement, comments: readonly CanvasComment[]) {
  updateElement(id, { asset: { ...asset, note: undefined, comments } })
}
