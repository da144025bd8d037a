import type { Identifier } from '../../foundation/api/termbases'

interface Editor {
  baseId: string
  /** Stores what has been typed in it. */
  save: () => Promise<unknown>
  /** Once it has been left: settles when it has sent its last term. */
  end?: Promise<unknown>
}

const editors = new Set<Editor>()
const editorsOf = (baseId: Identifier) =>
  [...editors].filter(editor => editor.baseId === `${baseId}`)

export const saveTerms = () =>
  Promise.allSettled([...editors].map(({ end, save }) => end ?? save()))

export const isOpen = (baseId: Identifier) => editorsOf(baseId).some(({ end }) => !end)

/** Settles when the editors of the termbase that have been left are done; nothing if there are none. */
export function whenLeft(baseId: Identifier) {
  const ends = editorsOf(baseId).flatMap(({ end }) => end ?? [])
  return ends.length > 0 ? Promise.allSettled(ends) : undefined
}

/** Makes an editor known for as long as it is open; answers what to do when it closes. */
export function registerEditor<Result>(baseId: Identifier, save: () => Promise<Result>) {
  const editor: Editor = { baseId: `${baseId}`, save }
  editors.add(editor)
  return () => {
    const end = save().finally(() => editors.delete(editor))
    editor.end = end
    return end
  }
}
