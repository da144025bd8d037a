/*
 * Opens the explanation panel once there is a login and a record for the text on the page. It
 * prefers a result that the store already holds, then one kept in the record, and otherwise opens
 * the panel only while the button is not disabled.
 */
import { computed, type Ref } from 'vue'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { useLangSelectionStore } from '../services/lang-selection-store'
import { reportTranslationEvent } from '../services/report'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'
import { isOtherBusy } from './busy'
import { RECORD_LIMIT } from './protocol'
import { useTermExplanationStore } from './term-explanation-store'

interface Panel {
  open: () => void
  visible: boolean
}

/** The button that opens the explanation of the translation's terms. */
export function useTermEntry(panel: Readonly<Ref<Panel | null>>) {
  const terms = useTermExplanationStore()
  const content = useTextContentStore()
  const languages = useLangSelectionStore()
  const records = useTextTranRecordStore()
  const user = useUserStore()

  // A running generation disables the button only while the panel is visible, so a closed panel
  // can be opened again in the middle of a run.
  const isTermDisabled = computed(
    () => terms.errorCode === RECORD_LIMIT || (panel.value?.visible === true && terms.isGenerating),
  )

  async function handleTermExplanation() {
    reportTranslationEvent('click_term_explain', {
      original_language: languages.srcLang,
      result_language: languages.targetLang,
    })
    if (!user.isLoggedIn) {
      toast.closeAll()
      return useAuthDialog().open()
    }
    const recordId = await records.provideCurrentRecord(content.getRecordParams())
    // Read after the wait, so that the comparison below uses the record that is current now.
    const { currentRecord, currentRecordId } = records
    // Another text may have taken the page meanwhile.
    if (!currentRecordId || recordId !== currentRecordId || isOtherBusy('term')) return
    const isLoaded = terms.boundRecordId === currentRecordId && terms.hasResult
    const isStored = !isLoaded && !terms.isGenerating && currentRecord?.termExplanation
    if (isStored) terms.restoreFromRecord(currentRecord)
    // A result at hand opens the panel even where isTermDisabled is true.
    if (isLoaded || isStored || !isTermDisabled.value) panel.value?.open()
  }

  return { isTermDisabled, handleTermExplanation }
}
