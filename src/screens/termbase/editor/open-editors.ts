/** Each stores what has been typed in an editor; it stays until that is done. */
const editors = new Set<() => Promise<unknown>>()

export const saveTerms = () => Promise.allSettled([...editors].map(save => save()))

/** Makes an editor known for as long as it is open; answers what to do when it closes. */
export function registerEditor(save: () => Promise<unknown>) {
  editors.add(save)
  return () => void save().finally(() => editors.delete(save))
}
