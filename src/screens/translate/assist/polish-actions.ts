/*
 * Guards, starts and ends the polish of the current translation. mayPolish answers whether a style
 * may be picked at this moment, and choose makes sure there is a record and hands it to the polish
 * store with the style. That style is kept, so regenerate and retry can ask for the same one
 * again. The flags for the pane are computed from the store's status, error and remaining count,
 * and replace, discard and close all end by resetting the store.
 */
import { computed, ref, watch } from 'vue'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { safeCopy } from '../../foundation/clipboard'
import { useRating } from '../../foundation/generated/rating'
import { useI18nMessage } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { useLangSelectionStore } from '../services/lang-selection-store'
import { reportTranslationEvent } from '../services/report'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'
import { useAIPolishStore } from './ai-polish-store'
import { isOtherBusy } from './busy'
import { type PolishStyle, RECORD_LIMIT } from './protocol'
import { DEFAULT_STYLE, type PolishView } from './styles'

/** What the user does with the polish of the translation on the page. */
export function usePolishActions() {
  const { localeMsg } = useI18nMessage()
  const store = useAIPolishStore()
  const content = useTextContentStore()
  const languages = useLangSelectionStore()
  const records = useTextTranRecordStore()
  const user = useUserStore()

  /** The style last chosen in the menu: it is polished again in the same one. */
  const polishStyleFromEntry = ref<PolishStyle>(DEFAULT_STYLE)
  // Can be 'original' as well, which is no style to polish in; that is why the style for a repeat
  // is kept apart in polishStyleFromEntry.
  const currentPolishView = ref<PolishView>(DEFAULT_STYLE)
  const showPolishFeedback = ref(false)

  const showPolishUI = computed(() => store.status !== 'idle')
  const isViewingOriginalText = computed(
    () => !showPolishUI.value || currentPolishView.value === 'original',
  )
  // Only an exact 0 counts as used up, in either place. A record that brings no count gives
  // undefined, and the polish stays open.
  const isExhausted = computed(
    () =>
      records.currentRecord?.recordBenefitRemain?.aiPolish === 0 ||
      store.remainingRegenerationCount === 0,
  )
  const isDisabled = computed(() => !store.canRegenerate || store.errorCode === RECORD_LIMIT)

  const report = (id: string, fields = {}) =>
    reportTranslationEvent(id, { polish_type: currentPolishView.value, ...fields })
  const rating = useRating(
    () => ({ ...content.getRecordParams(), polishResult: store.fullText }),
    given => report(`click_${given}_polish`),
  )

  /** Whether a style may be chosen now; says why not. */
  function mayPolish() {
    // The order decides what the user is told: a missing login opens the dialog, a used-up count
    // gives a warning, and the remaining obstacles answer false without a message.
    if (!user.isLoggedIn) {
      toast.closeAll()
      useAuthDialog().open()
      return false
    }
    if (isExhausted.value) {
      toast.warning(localeMsg('textTranslate.aiAssist.recordLimit'))
      return false
    }
    return !isOtherBusy('polish') && !isDisabled.value && !!records.currentRecordId
  }

  async function choose(style: PolishStyle) {
    const recordId = await records.provideCurrentRecord(content.getRecordParams())
    // Another text may have taken the page meanwhile.
    if (!recordId || recordId !== records.currentRecordId) return
    // Checked again after the wait, because another assist may have started or the polish may have
    // become unavailable in the meantime.
    if (isOtherBusy('polish') || isDisabled.value) return
    store.polish(recordId, style)
    // The style is given explicitly because currentPolishView still holds the view before this
    // choice: going from formal to concise must be reported as concise.
    report('click_result_polish', {
      polish_type: style,
      original_language: languages.srcLang,
      result_language: languages.targetLang,
    })
    polishStyleFromEntry.value = style
    currentPolishView.value = style
    rating.clear()
  }

  function askForReason() {
    if (!isOtherBusy('polish')) showPolishFeedback.value = true
  }

  function regenerate(reason: string) {
    const recordId = records.currentRecordId
    if (!isOtherBusy('polish') && recordId) {
      store.polish(recordId, polishStyleFromEntry.value, [reason])
      rating.clear()
    }
    report('click_result_retry', { retry_reason: reason })
  }

  function retry() {
    const recordId = records.currentRecordId
    if (!isOtherBusy('polish') && recordId) store.polish(recordId, polishStyleFromEntry.value)
  }

  function copy() {
    report('click_result_cpoypo')
    void safeCopy(`${store.fullText}\n${localeMsg('textTranslate.termExplanation.aiGeneratedTip')}`)
  }

  // The polished text has to be read before leave resets the store. A current record is passed on
  // by its id; null becomes undefined.
  function replace() {
    report('click_result_replace')
    const recordId = records.currentRecordId
    const params = content.replaceTranslation(store.fullText)
    void records.handleRecord(params, recordId ?? undefined)
    leave()
  }

  function discard() {
    report('click_result_giveup')
    leave()
  }

  function leave(forgetsCount = false) {
    store.reset(forgetsCount)
    polishStyleFromEntry.value = DEFAULT_STYLE
  }

  // Watches the run itself, so the question for a reason closes whichever method started the
  // polish.
  watch(
    () => store.isPolishing,
    isPolishing => {
      if (isPolishing) showPolishFeedback.value = false
    },
  )

  return {
    store,
    rating,
    polishStyleFromEntry,
    currentPolishView,
    showPolishFeedback,
    showPolishUI,
    isViewingOriginalText,
    isDimmed: computed(() => isDisabled.value || isExhausted.value),
    mayPolish,
    choose,
    askForReason,
    regenerate,
    retry,
    copy,
    replace,
    discard,
    close: () => leave(true),
  }
}

export type PolishActions = ReturnType<typeof usePolishActions>
