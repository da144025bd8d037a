import { effectScope } from 'vue'
import { getHotwordBaseDetailInfo } from '../../foundation/api/termbases'
import { dataOf } from '../../foundation/request'
import { DATA_ERROR, dataError, isRefusal, tell } from '../replies'
import { useTerminologyBaseDetail } from './detail-model'
import { isOpen, registerEditor, whenLeft } from './open-editors'
import { useTermEditing } from './term-editing'
import type { Glossary } from './terms'
import { useUnsentTerms } from './unsent-terms'

/** Sends what was typed before the login or the application ended, without showing an editor. */
export async function sendUnsentTerms() {
  for (const glossary of useUnsentTerms().dueGlossaries()) {
    await whenLeft(glossary.baseId)
    // An open editor does so itself.
    if (!isOpen(glossary.baseId) && (await isThere(glossary))) await send(glossary)
  }
}

/** Nothing can be sent to a termbase that has been deleted, nor is it tried again. */
async function isThere(glossary: Glossary) {
  try {
    dataOf(await getHotwordBaseDetailInfo({ baseId: glossary.baseId }))
    return true
  } catch (error) {
    if (isRefusal(error, DATA_ERROR)) {
      const unsent = useUnsentTerms()
      for (const term of unsent.of(glossary)) unsent.keep({ ...term, isDue: false })
      tell(dataError)
    }
    return false
  }
}

async function send({ baseId, glossaryType }: Glossary) {
  const scope = effectScope(true)
  const leave = scope.run(() => {
    const model = useTerminologyBaseDetail(baseId)
    if (glossaryType) model.activeGlossaryType.value = glossaryType
    const { kept, whenSaved } = useTermEditing({
      model,
      focusCell: () => {},
      isFocused: () => false,
      askReplacement: async () => undefined,
    })
    return registerEditor(baseId, async () => {
      await model.loadDetail()
      kept.bringBack()
      await whenSaved()
    })
  })!
  await leave()
  scope.stop()
}
