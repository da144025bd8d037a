import { onScopeDispose } from 'vue'
import type { Identifier } from '../foundation/api/termbases'

/** The changes of terms that are on their way to the service, with their termbases. */
const underWay = new Map<Promise<unknown>, string>()
let saveTyped = () => {}

/** Lets whoever reads the termbase wait for a change. */
export function announce(baseId: Identifier, change: Promise<unknown>) {
  underWay.set(change, `${baseId}`)
  void change.finally(() => underWay.delete(change))
}

/**
 * Settles when the service has answered what is under way now, for these termbases or for all; nothing
 * if that is nothing. What is typed meanwhile isn't waited for: that might never end.
 */
export function whenSaved(baseIds?: Identifier[]) {
  const ids = baseIds?.map(String)
  const changes = [...underWay].filter(([, baseId]) => ids?.includes(baseId) ?? true)
  return changes.length > 0 ? Promise.allSettled(changes.map(([change]) => change)) : undefined
}

/** Makes known how the open editor, of which there is one at most, stores what is still being typed. */
export function registerEditor(save: () => void) {
  saveTyped = save
  onScopeDispose(() => {
    saveTyped = () => {}
  })
}

export async function saveTerms() {
  saveTyped()
  await whenSaved()
}
