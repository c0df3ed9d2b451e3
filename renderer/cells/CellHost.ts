/** The page in which a cell lives, as the cell's program knows it. */
export interface CellHost {
  send(message: unknown): void
  onMessage: (message: unknown) => void
}

/** Runs in a cell. What it answers is the host's answer; it may go on afterwards, and speak with the host. */
export type CellProgram = (input: unknown, host: CellHost) => Promise<unknown>
