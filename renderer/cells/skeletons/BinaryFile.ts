import type { ByteReader } from './ByteReader'
import { check } from './buildSkeleton'

/** In what the versions of the binary form differ. */
export interface BinaryForm {
  /** Version 3: curves follow their key, and are shares. */
  readonly isOld: boolean
  /** Constraints have a mix for each axis. */
  readonly hasAxisMixes: boolean
  /** Attachments can be sequences of pictures, and animations can play them. */
  readonly hasSequences: boolean
}

/** One try to read a file. */
export class BinaryFile {
  /** The file holds something that this form reads otherwise than its alternative. */
  isFormTold = false
  /** Texts that the file names by their place. */
  texts: readonly string[] = []
  /** Editors leave in the file what only they need. */
  hasEditorData = false

  constructor(
    readonly reader: ByteReader,
    private readonly form: BinaryForm,
  ) {}

  get isOld(): boolean {
    return this.form.isOld
  }

  /** Asked only where the answer decides how the file is read on. */
  asksForSequences(): boolean {
    if (!this.isOld) this.isFormTold = true
    return this.form.hasSequences
  }

  /** Rotation, x, y and perhaps scale x, scale y and shear. */
  readMixes(count: 3 | 6): number[] {
    if (this.isOld) this.isFormTold = true
    if (this.form.hasAxisMixes) return this.reader.readFloats(count)
    const [rotate = 0, translate = 0, scale = 0, shear = 0] = this.reader.readFloats(count === 6 ? 4 : 2)
    return [rotate, translate, translate, scale, scale, shear].slice(0, count)
  }

  readSharedText(): string | null {
    const number = this.reader.readNumber()
    check(number <= this.texts.length, "a text that doesn't exist")
    return this.texts[number - 1] ?? null
  }

  /** Shares of 255: red, green, blue and alpha. */
  readColor(): number[] {
    return this.readBytes(4)
  }

  readBytes(count: number): number[] {
    return Array.from({ length: count }, () => this.reader.readByte() / 255)
  }

  skipEditorData(size: number): void {
    if (this.hasEditorData) this.reader.skip(size)
  }
}
