/** By the file's identifier, the last one that was asked for. */
const actions = new Map<string, Promise<unknown>>()

/** Lets one action after the other have a file: a rename would miss the version that is just taking its place. */
export function inTurn<Result>(fileId: string, act: () => Promise<Result>): Promise<Result> {
  const action = (actions.get(fileId) ?? Promise.resolve()).then(act, act)
  const forget = () => actions.get(fileId) === action && actions.delete(fileId)
  actions.set(fileId, action)
  action.then(forget, forget)
  return action
}
