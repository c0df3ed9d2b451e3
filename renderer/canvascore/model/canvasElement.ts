import {
  isAbsentOr,
  isAnything,
  isBody,
  isCount,
  isFilledText,
  isFiniteNumber,
  isListOf,
  isOneOf,
  isOrdinal,
  isPositive,
  isRecordOf,
  isShare,
  isText,
  type RecordTests,
} from './recordTests'

/** A box on the board: the top-left corner and the size in world units. Turned about that corner, in degrees. */
interface CanvasBox {
  readonly id: string
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly rotation: number
}

/**
 * One file of a space as every view shows it, whatever its kind. Elements are never changed in place:
 * views and caches tell by the instance that nothing changed.
 */
export interface CanvasImageElement extends CanvasBox {
  readonly kind: 'image'
  /** Address of the content shown, that of the working version. */
  readonly src: string
  /** Address from which thumbnails and previews are drawn. */
  readonly previewSrc?: string
  readonly label: string
  readonly asset: CanvasAsset
}

/** A framed group of elements. Only stored boards hold them. */
export interface CanvasGroupElement extends CanvasBox {
  readonly kind: 'group'
  readonly label: string
  readonly group: {
    readonly title: string
    /** "asset-root" holds all at or below `sourcePath`, "collection" the images of exactly that folder. */
    readonly role: 'asset-root' | 'collection'
    readonly sourcePath?: string
    readonly itemCount?: number
    readonly inferredBy: 'structure' | 'ai' | 'manual'
    readonly confidence?: number
  }
}

export type CanvasElement = CanvasImageElement | CanvasGroupElement

export interface CanvasAsset {
  readonly id: string
  readonly title: string
  readonly status: 'draft' | 'review' | 'approved' | 'final'
  /** Number of the working version. */
  readonly version: number
  readonly createdAt: string
  readonly modifiedAt?: string
  /** Bytes. */
  readonly size?: number
  readonly sourceWidth?: number
  readonly sourceHeight?: number
  readonly note?: string
  readonly comments?: readonly CanvasComment[]
  /** Set with `packageKind` on the file that stands for a whole skeleton package. */
  readonly displayName?: string
  readonly packageKind?: 'spine'
  readonly originalName?: string
  /** Folder below the space's root, separated by "/". Absent at the top level. */
  readonly folderPath?: string
  /** Folder carried over from older boards, read where `folderPath` is absent. */
  readonly canvasGroupPath?: string
  readonly sourceRelativePath?: string
  /** SHA-256 of the source file's present content. */
  readonly contentHash?: string
  readonly versions: readonly CanvasAssetVersion[]
  /** The version whose content the element shows. */
  readonly workingVersionId: string
  /** The version that the user accepted last. */
  readonly confirmedVersionId: string
}

export interface CanvasAssetVersion {
  readonly id: string
  readonly number: number
  /** SHA-256 of its bytes. */
  readonly contentHash?: string
  readonly src: string
  readonly previewSrc?: string
  readonly originalName: string
  readonly createdAt: string
  readonly note?: string
  readonly origin?: 'import' | 'watcher' | 'manual'
  readonly state?: 'pending' | 'confirmed' | 'rejected'
}

export interface CanvasComment {
  readonly id: string
  readonly authorId: string
  readonly authorName: string
  readonly authorAvatarUrl?: string
  readonly body: string
  readonly createdAt: string
  /** All answers in one flat list, also those to other answers. */
  readonly replies?: readonly CanvasCommentReply[]
}

export interface CanvasCommentReply {
  readonly id: string
  readonly authorId: string
  readonly authorName: string
  readonly authorAvatarUrl?: string
  /** The comment or reply being answered. */
  readonly parentId?: string
  readonly replyToAuthorName?: string
  readonly body: string
  readonly createdAt: string
}

const replyTests: RecordTests<CanvasCommentReply> = {
  id: isFilledText,
  authorId: isFilledText,
  authorName: isFilledText,
  authorAvatarUrl: isAnything,
  parentId: isAbsentOr(isText),
  replyToAuthorName: isAbsentOr(isText),
  body: isBody,
  createdAt: isText,
}

const commentTests: RecordTests<CanvasComment> = {
  id: isFilledText,
  authorId: isFilledText,
  authorName: isFilledText,
  authorAvatarUrl: isAbsentOr(isText),
  body: isBody,
  createdAt: isText,
  replies: isAbsentOr(isListOf((reply) => isRecordOf(reply, replyTests))),
}

const versionTests: RecordTests<CanvasAssetVersion> = {
  id: isFilledText,
  number: isOrdinal,
  contentHash: isAnything,
  src: isFilledText,
  previewSrc: isAnything,
  originalName: isFilledText,
  createdAt: isText,
  note: isAbsentOr(isText),
  origin: isAnything,
  state: isAnything,
}

const assetTests: RecordTests<CanvasAsset> = {
  id: isFilledText,
  title: isText,
  status: isOneOf('draft', 'review', 'approved', 'final'),
  version: isOrdinal,
  createdAt: isText,
  modifiedAt: isAbsentOr(isText),
  size: isAbsentOr(isCount),
  sourceWidth: isAbsentOr(isPositive),
  sourceHeight: isAbsentOr(isPositive),
  note: isAnything,
  comments: isAbsentOr(isListOf((comment) => isRecordOf(comment, commentTests))),
  displayName: isAbsentOr(isText),
  packageKind: isAbsentOr(isOneOf('spine')),
  originalName: isAnything,
  folderPath: isAnything,
  canvasGroupPath: isAbsentOr(isText),
  sourceRelativePath: isAbsentOr(isText),
  contentHash: isAnything,
  versions: isListOf((version) => isRecordOf(version, versionTests)),
  // Each names one of the versions, which needs a look at them.
  workingVersionId: isAnything,
  confirmedVersionId: isAnything,
}

const boxTests: RecordTests<CanvasBox> = {
  id: isFilledText,
  x: isFiniteNumber,
  y: isFiniteNumber,
  width: isPositive,
  height: isPositive,
  rotation: isFiniteNumber,
}

const imageTests: RecordTests<CanvasImageElement> = {
  ...boxTests,
  kind: isOneOf('image'),
  src: isText,
  previewSrc: isAnything,
  label: isText,
  asset: isAsset,
}

const groupTests: RecordTests<CanvasGroupElement> = {
  ...boxTests,
  kind: isOneOf('group'),
  label: isFilledText,
  group: (group: unknown) =>
    isRecordOf(group, {
      title: isFilledText,
      role: isOneOf('asset-root', 'collection'),
      sourcePath: isAbsentOr(isText),
      itemCount: isAbsentOr(isCount),
      inferredBy: isOneOf('structure', 'ai', 'manual'),
      confidence: isAbsentOr(isShare),
    }),
}

function isAsset(value: unknown): boolean {
  if (!isRecordOf(value, assetTests)) return false
  const { versions, workingVersionId, confirmedVersionId } = value as CanvasAsset
  return [workingVersionId, confirmedVersionId].every((id) => versions.some((version) => version.id === id))
}

export function isCanvasImageElement(value: unknown): value is CanvasImageElement {
  return isRecordOf(value, imageTests)
}

export function isCanvasGroupElement(value: unknown): value is CanvasGroupElement {
  return isRecordOf(value, groupTests)
}

export function isCanvasElement(value: unknown): value is CanvasElement {
  return isCanvasImageElement(value) || isCanvasGroupElement(value)
}
