declare module 'libraw-wasm/dist/libraw.js' {
  import type { LibRawSettings, Metadata } from 'libraw-wasm'

  interface RawPicture {
    readonly width: number
    readonly height: number
    readonly colors: 1 | 3 | 4
    readonly data: Uint8Array
  }

  interface EmbeddedPicture {
    readonly width: number
    readonly height: number
    readonly format: string
    readonly data: Uint8Array
  }

  export interface LibRaw {
    open(bytes: Uint8Array, settings: LibRawSettings): void
    metadata(full: boolean): Metadata
    imageData(): RawPicture
    thumbnailData(): EmbeddedPicture | undefined
    delete(): void
  }

  export default function load(options: { wasmBinary: Uint8Array }): Promise<{ LibRaw: new () => LibRaw }>
}

declare module 'heic-decode' {
  interface HeicPicture {
    readonly width: number
    readonly height: number
    decode(): Promise<{ width: number; height: number; data: Uint8ClampedArray }>
  }

  const decoder: {
    /** Reads the headers; the pictures must be disposed of. */
    all(options: { buffer: Uint8Array }): Promise<HeicPicture[] & { dispose(): void }>
  }
  export default decoder
}
