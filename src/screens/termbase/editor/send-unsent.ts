import { effectScope } from 'vue'
import { getHotwordBaseDetailInfo, type Identifier } from '../../foundation/api/termbases'
import { dataOf } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import { useTerminologyBaseListStore } from '../list/list-store'
import { DATA_ERROR, isRefusal, tellLost } from '../replies'
import { useTerminologyBaseDetail } from './detail-model'
import { isOpen, registerEditor } from './open-editors'
import { useTermEditing } from './term-editing'
import type { Glossary } from './terms'
import { useUnsentTerms } from './unsent-terms'

/** Sends what was typed before the login or the application ended, without showing an editor. */
export async function sendUnsentTerms() {
  const user = useUserStore()
  const { account } = user
  const unsent = useUnsentTerms()
  for (const glossary of unsent.glossaries()) {
    const state = await findBase(glossary.baseId)
    if (user.account !== account) return
    // An open editor does so itself.
    if (isOpen(glossary.baseId)) continue
    const terms = unsent.of(glossary)
    if (state === 'deleted') {
      tellLost(terms)
      unsent.forget(terms)
    } else if (state === 'there' && terms.some(({ isDue }) => isDue)) {
      await send(glossary)
      if (user.account === account) void useTerminologyBaseListStore().refreshBaseList()
    }
  }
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
  const scope = effectScope(true)
  const leave = scope.run(() => {
    const model = useTerminologyBaseDetail(baseId)
    if (glossaryType) model.activeGlossaryType.value = glossaryType
    const { bringBack, whenSaved } = useTermEditing({
      model,
      focusCell: () => {},
      isFocused: () => false,
      askReplacement: async () => undefined,
    })
    return registerEditor(baseId, async () => {
      await model.loadDetail()
      bringBack()
      await whenSaved()
    })
  })!
  await leave()
  scope.stop()
}
