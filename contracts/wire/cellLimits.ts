/** What a stranger's file may cost in its cell: beyond that the cell is ended, and something else shown in its place. */
export const MOST_BYTES = 2 * 2 ** 30

/** Milliseconds of work, by what has to be there then. */
export const MOST_WORK = {
  card: 5000,
  /** Texts, PDF files, models and figures in the preview. */
  content: 15_000,
  drawing: 30_000,
  copiedDrawing: 20_000,
} as const
