/*
 * Goes through the glossaries that have unsent terms and sends each by means of an editor that
 * nobody sees. It first waits for editors that were left, steps back for an open one, and asks
 * whether the termbase still exists.
 */
import { effectScope } from 'vue'
import { getHotwordBaseDetailInfo, type Identifier } from '../../foundation/api/termbases'
import { dataOf } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import { useTerminologyBaseListStore } from '../list/list-store'
import { DATA_ERROR, isRefusal, tellLost } from '../replies'
import { useTerminologyBaseDetail } from './detail-model'
import { isOpen, registerEditor, whenLeft } from './open-editors'
import { useTermEditing } from './term-editing'
import type { Glossary } from './terms'
import { useUnsentTerms } from './unsent-terms'

/** Sends what was typed before the login or the application ended. */
export async function sendUnsentTerms() {
  const user = useUserStore()
  const { account } = user
  for (const glossary of useUnsentTerms().glossaries()) {
    // The account may change while an earlier glossary is sent; the others are then skipped.
    if (user.account === account) await sendKept(glossary)
  }
}

/**
 * Sends what is kept for a glossary without showing an editor; an open one does so itself. False when
 * the service didn't answer.
 */
export async function sendKept(glossary: Glossary) {
  const { baseId } = glossary
  const user = useUserStore()
  const { account } = user
  const unsent = useUnsentTerms()
  // An editor that was left a moment ago may still be sending terms.
  await whenLeft(baseId)
  if (isOpen(baseId) || unsent.of(glossary).length === 0) return true
  const state = await findBase(baseId)
  // Both may have changed while the service was asked.
  if (user.account !== account || isOpen(baseId)) return true
  if (state === 'out of reach') return false
  // Read again, since the wait may have changed what is kept.
  const terms = unsent.of(glossary)
  if (state === 'deleted') {
    tellLost(terms.filter(({ isUnwanted }) => !isUnwanted))
    unsent.forget(terms)
    return true
  }
  if (!terms.some(({ isDue }) => isDue)) return true
  const isSent = await send(glossary)
  if (user.account === account) void useTerminologyBaseListStore().refreshBaseList()
  return isSent
}

async function findBase(baseId: Identifier) {
  try {
    dataOf(await getHotwordBaseDetailInfo({ baseId }))
    return 'there'
  } catch (error) {
    return isRefusal(error, DATA_ERROR) ? 'deleted' : 'out of reach'
  }
}

async function send({ baseId, glossaryType }: Glossary) {
  // Detached, so that it lasts until scope.stop() below, whatever scope is active here.
  const scope = effectScope(true)
  const leave = scope.run(() => {
    const model = useTerminologyBaseDetail(baseId)
    if (glossaryType) model.activeGlossaryType.value = glossaryType
    const { saveKept } = useTermEditing({
      model,
      focusCell: () => {},
      isFocused: () => false,
      // No answer leaves the repeated term kept instead of replacing or clearing it.
      askReplacement: async () => undefined,
    })
    // It is left at once: whenLeft then waits for this sending, while isOpen doesn't count it as
    // an open editor.
    return registerEditor(baseId, async () => {
      await model.loadDetail()
      return saveKept()
    })
  })!
  const isSent = await leave()
  scope.stop()
  return isSent
}
