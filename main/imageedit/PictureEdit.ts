import type {
  CropRect,
  ImageEditorAdjustments,
  ImageEditorFilter,
  ImageEditorTransform,
} from '../../contracts/imageedit/imageEditorRecords'

/** What is done to a picture, checked against its size. */
export interface PictureEdit {
  readonly transform: ImageEditorTransform
  /** Whole pixels inside the canvas. */
  readonly crop: CropRect
  readonly filter: ImageEditorFilter | undefined
  readonly adjustments: ImageEditorAdjustments | undefined
}

/** Pixels of 8 bits, row after row, in memory that all threads see. */
export interface SharedPixels {
  readonly data: Uint8Array
  readonly width: number
  readonly height: number
  /** 3, or 4 with an alpha channel. */
  readonly channels: number
}

export function makeSharedPixels(width: number, height: number, channels: number): SharedPixels {
  const data = new Uint8Array(new SharedArrayBuffer(width * height * channels))
  return { data, width, height, channels }
}
