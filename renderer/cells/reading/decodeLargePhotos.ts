interface PhotoOrder {
  readonly data: Uint8Array<ArrayBuffer>
  /** Only where PDF.js wants the photo reduced. */
  readonly desiredWidth?: number
  readonly desiredHeight?: number
}

/**
 * Stands in for the engine's own `ImageDecoder`, which workers of cells don't have. By it, PDF.js has the engine decode
 * large photos: by itself, it needs several times their size in memory. The others it decodes when it gets none.
 */
class PhotoDecoder {
  constructor(private readonly order: PhotoOrder) {}

  static async isTypeSupported(type: string): Promise<boolean> {
    return type === 'image/jpeg'
  }

  async decode(): Promise<{ readonly image: ImageBitmap | null }> {
    const { data, desiredWidth, desiredHeight } = this.order
    if (!desiredWidth || !desiredHeight) return { image: null }
    const image = await createImageBitmap(new Blob([data]), {
      // The document tells what its colours mean.
      colorSpaceConversion: 'none',
      resizeWidth: desiredWidth,
      resizeHeight: desiredHeight,
      resizeQuality: 'medium',
    })
    return { image }
  }

  close(): void {}
}

Object.assign(globalThis, { ImageDecoder: PhotoDecoder })
