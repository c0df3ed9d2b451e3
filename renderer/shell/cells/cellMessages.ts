/** What a cell's page says first, with the port by which everything else goes. */
export const CELL_GREETING = 'cell'

/** From the host to the cell. */
export type CellInput =
  | { readonly kind: 'order'; readonly program: string; readonly input: unknown }
  /** Theme and language, as the host's web storage has them. */
  | { readonly kind: 'preferences'; readonly text: string }
  | { readonly kind: 'message'; readonly message: unknown }
  /** Asks whether it still answers. */
  | { readonly kind: 'call' }

/** From the cell to its host, which believes none of it: the cell's file may speak. */
export type CellOutput =
  | { readonly kind: 'answer'; readonly answer: unknown }
  | { readonly kind: 'failure'; readonly text: string }
  | { readonly kind: 'here' }
  | { readonly kind: 'message'; readonly message: unknown }
