type SaveCanvas = () => Promise<boolean>

let activeSave: SaveCanvas | undefined

/** Called by a board when it opens. The answer empties the slot again, unless another board has taken it. */
export function registerCanvasSave(save: SaveCanvas): () => void {
  activeSave = save
  return () => {
    if (activeSave === save) activeSave = undefined
  }
}

/** Saves the open board and answers whether that worked; true where none is open. */
export async function flushActiveCanvasSave(): Promise<boolean> {
  return activeSave ? activeSave() : true
}
