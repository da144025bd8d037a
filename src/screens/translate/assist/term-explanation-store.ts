/*
 * Keeps the explanation text for one record and drives its generation through the shared assist
 * run. generate and retry both go through connect, which empties the text and starts the run;
 * arriving pieces are then appended to it. A finished run refreshes the record list, and
 * restoreFromRecord fills the same state from a stored explanation instead. Another record,
 * another translation or a sign-out clears what no longer belongs here.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { TextTranRecord } from '@/shell/bridge/contract'
import { readStoredExplanation } from '../../foundation/generated/stored-explanation'
import { useUserStore } from '../../foundation/user-store'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'
import { textsOf, useAssistRun } from './assist-run'
import { AI_ASSIST_REGENERATE_LIMIT, TERM_ERROR_I18N } from './protocol'

const MESSAGES = 'textTranslate.termExplanation'

/** The explanation of the terms of one translation, written by the AI assist. */
export const useTermExplanationStore = defineStore('text-tran-term-explanation', () => {
  const user = useUserStore()
  const content = useTextContentStore()
  const records = useTextTranRecordStore()

  const markdown = ref('')
  let lastFeedbackTags: string[] = []

  const run = useAssistRun({
    messages: { path: MESSAGES, byCode: TERM_ERROR_I18N },
    onText(piece) {
      markdown.value += piece
    },
    // The record keeps its explanation and its count.
    onFinished: records.refreshRecordList,
    onRefused() {
      markdown.value = ''
    },
  })
  const { status, boundRecordId, remainingRegenerationCount, errorCode, isRunning } = run

  // Text alone is not enough: while pieces arrive the markdown is already filled but incomplete.
  const hasResult = computed(() => markdown.value !== '' && status.value === 'success')
  const errorMessageLocalized = computed(() => errorCode.value && run.messageOf(errorCode.value))

  // Undefined when the list has no such record or the record brings no count.
  const countOf = (recordId: string | null) =>
    records.recordList.find(record => record.recordId === recordId)?.recordBenefitRemain
      ?.termExplanation

  /** With reasons it is made again, which the record allows only so often. */
  function generate(recordId: string, feedbackTags: string[] = []) {
    if (!user.isLoggedIn || isRunning.value || !recordId) return
    // The count is taken from the list only when the record changes; for the bound record the
    // run's own count stays in force.
    if (boundRecordId.value !== recordId) remainingRegenerationCount.value = countOf(recordId)
    // An unknown count is treated as 1, so it doesn't block. A count of 0 stops a call with
    // reasons, while one without reasons still goes through.
    const isUsedUp = (remainingRegenerationCount.value ?? 1) <= 0
    if (feedbackTags.length > 0 && isUsedUp) return
    connect(recordId, feedbackTags)
  }

  function connect(recordId: string, feedbackTags: string[]) {
    markdown.value = ''
    // Kept so that retry repeats the request with the same reasons.
    lastFeedbackTags = feedbackTags
    const texts = textsOf(content.getRecordParams())
    run.start({ action: 'term', recordId, ...texts, feedbackTags })
  }

  function retry() {
    if (!user.isLoggedIn || isRunning.value || !boundRecordId.value) return
    connect(boundRecordId.value, lastFeedbackTags)
  }

  function resume() {
    // The text is emptied only if the run did resume; otherwise what is shown stays.
    if (run.resume()) markdown.value = ''
  }

  function reset() {
    run.reset()
    markdown.value = ''
    lastFeedbackTags = []
    remainingRegenerationCount.value = AI_ASSIST_REGENERATE_LIMIT
  }

  /** Shows what the record has kept, without a request. */
  function restoreFromRecord({ recordId, termExplanation, recordBenefitRemain }: TextTranRecord) {
    // Must come first, as it would wipe the values set below. It also leaves the store empty when
    // the record has no readable explanation.
    reset()
    const stored = termExplanation && readStoredExplanation(termExplanation)
    if (!stored) return
    markdown.value = stored.markdown
    run.activeExplanationId.value = stored.explanationId
    boundRecordId.value = recordId
    remainingRegenerationCount.value = recordBenefitRemain?.termExplanation
    status.value = 'success'
  }

  // If nothing is bound yet, or the bound record is the one that became current, the text stays
  // and only the count is updated.
  run.onOtherRecord(recordId => {
    run.abort()
    if (boundRecordId.value && boundRecordId.value !== recordId) reset()
    else remainingRegenerationCount.value = countOf(recordId)
  })
  run.onOtherTranslation(reset)
  run.onSignOut(reset)

  return {
    status,
    boundRecordId,
    markdown,
    remainingRegenerationCount,
    errorCode,
    errorMessage: run.errorMessage,
    activeExplanationId: run.activeExplanationId,
    isGenerating: isRunning,
    hasResult,
    canRegenerate: run.canRegenerate,
    errorMessageLocalized,
    generate,
    retry,
    resume,
    abort: run.abort,
    reset,
    restoreFromRecord,
  }
})
