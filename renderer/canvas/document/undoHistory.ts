const MOST_STEPS = 20

/** Keeps what was there before each change, and what was undone since the last one. */
export function createUndoHistory<Content>() {
  let past: readonly Content[] = []
  let undone: readonly Content[] = []
  return {
    /** A change is about to come: what it finds can be brought back, what was undone cannot. */
    record(before: Content): void {
      past = [...past, before].slice(-MOST_STEPS)
      undone = []
    },

    /** A change without a step of its own has come. */
    dropUndone(): void {
      undone = []
    },

    undo(present: Content): Content | undefined {
      const before = past.at(-1)
      if (before === undefined) return undefined
      past = past.slice(0, -1)
      undone = [...undone, present]
      return before
    },

    redo(present: Content): Content | undefined {
      const next = undone.at(-1)
      if (next === undefined) return undefined
      undone = undone.slice(0, -1)
      past = [...past, present].slice(-MOST_STEPS)
      return next
    },

    /** Changes all that can be brought back. */
    change(change: (content: Content) => Content): void {
      past = past.map(change)
      undone = undone.map(change)
    },

    clear(): void {
      past = []
      undone = []
    },
  }
}
