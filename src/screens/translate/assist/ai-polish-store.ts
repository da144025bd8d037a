import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { type TextRecordParams, updateWebTextTranRecrod } from '../../foundation/api/records'
import { showRequestFailure } from '../../foundation/failure'
import { dataOf } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'
import { textsOf, useAssistRun } from './assist-run'
import { AI_ASSIST_REGENERATE_LIMIT, POLISH_ERROR_I18N, type PolishStyle } from './protocol'
import { useTermExplanationStore } from './term-explanation-store'

/** One translation in a better wording, written by the AI assist. */
export const useAIPolishStore = defineStore('text-tran-ai-polish', () => {
  const user = useUserStore()
  const content = useTextContentStore()
  const records = useTextTranRecordStore()

  const activeStyle = ref<PolishStyle>()
  /** The polished text as far as it has arrived. */
  const chunks = ref<string[]>([])
  const fullText = computed(() => chunks.value.join(''))
  /** The translation that is being polished, with the text that it belongs to. */
  const original = shallowRef<TextRecordParams>()
  const originalTargetText = computed(() => original.value?.targetText ?? '')
  /** The polished text is being written into the record. */
  const applying = ref(false)

  const run = useAssistRun({
    messages: { path: 'textTranslate.aiPolish', byCode: POLISH_ERROR_I18N },
    onText(piece) {
      chunks.value.push(piece)
    },
    // The record keeps its count.
    onFinished: records.refreshRecordList,
    onRefused() {
      chunks.value = []
    },
  })
  const { status, boundRecordId, remainingRegenerationCount, errorCode, isRunning } = run

  const hasResult = computed(() => chunks.value.length > 0 && status.value === 'success')
  const canApply = computed(() => hasResult.value && !applying.value)

  function polish(recordId: string, style: PolishStyle, feedbackTags: string[] = []) {
    if (!user.isLoggedIn || !recordId || isRunning.value) return
    const isBound = boundRecordId.value === recordId
    if (!isBound) remainingRegenerationCount.value = AI_ASSIST_REGENERATE_LIMIT
    const isRegeneration = isBound && (hasResult.value || errorCode.value !== undefined)
    if (isRegeneration && (remainingRegenerationCount.value ?? 0) <= 0) return
    activeStyle.value = style
    chunks.value = []
    original.value = content.getRecordParams()
    run.start({ action: 'polish', recordId, ...textsOf(original.value), style, feedbackTags })
  }

  function resume() {
    if (run.resume()) chunks.value = []
  }

  /** Writes the polished text into the record first, and shows it as the translation once that has worked. */
  async function applyToRecord() {
    const recordId = boundRecordId.value
    const polished = original.value
    if (!canApply.value || !recordId || !polished) return
    const targetText = fullText.value
    applying.value = true
    try {
      dataOf(await updateWebTextTranRecrod({ ...polished, targetText, recordId }))
      void records.initRecords()
      // Another translation may have taken the page since.
      if (original.value !== polished) return
      content.replaceTranslation(targetText)
      useTermExplanationStore().reset()
      reset()
    } catch (error) {
      showRequestFailure(error)
    } finally {
      applying.value = false
    }
  }

  /** Drops the result; the record keeps its count. */
  function discard() {
    run.abort()
    chunks.value = []
    original.value = undefined
    run.clearError()
    status.value = 'idle'
  }

  /** A record that stays the same one keeps its count. */
  function reset(resetRemainingRegenerationCount = true) {
    run.reset()
    activeStyle.value = undefined
    chunks.value = []
    original.value = undefined
    if (resetRemainingRegenerationCount) {
      remainingRegenerationCount.value = AI_ASSIST_REGENERATE_LIMIT
    }
  }

  run.onOtherRecord(() => reset())
  run.onSignOut(reset)
  run.onOtherTranslation(() => reset())

  return {
    status,
    boundRecordId,
    activeStyle,
    chunks,
    fullText,
    originalTargetText,
    applying,
    remainingRegenerationCount,
    errorCode,
    errorMessage: run.errorMessage,
    activeExplanationId: run.activeExplanationId,
    isPolishing: isRunning,
    hasResult,
    canRegenerate: run.canRegenerate,
    canApply,
    polish,
    resume,
    applyToRecord,
    discard,
    abort: run.abort,
    reset,
  }
})
