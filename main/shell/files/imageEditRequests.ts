import type { ReplyValue, RequestValue } from '../../../contracts/channels'
import { UserError } from '../../../contracts/language/UserError'

/** What the image editor asks of the main process. */
export interface ImageEditRequests {
  getSource(assetId: string): Promise<ReplyValue<'imageEditorGetSource'>>
  saveCrop(request: RequestValue<'imageEditorSaveCrop'>): Promise<ReplyValue<'imageEditorSaveCrop'>>
}

/** Stands here until pictures can be edited. */
export const missingImageEditService: ImageEditRequests = {
  getSource: refuse,
  saveCrop: refuse,
}

async function refuse(): Promise<never> {
  throw new UserError('图片编辑功能尚未提供')
}
