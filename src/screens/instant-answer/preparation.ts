import { ref } from 'vue'
import { useLatestOnly } from '../foundation/latest-only'
import { useI18nMessageGlobal } from '../foundation/locales'
import { RefusalError, TransferError } from '../foundation/request'
import { toast } from '../foundation/toast'
import {
  checkSensitiveWord,
  confirmSessionContext,
  createSessionContext,
  type RetryReason,
  retrySessionContext,
} from './api'
import { DraftTimeout, pollDraft } from './draft-poll'

/** UTF-16 units that the service takes as background. */
export const MAX_CHARS = 1000
const MAX_RETRY = 3

const { globalLocaleMsg } = useI18nMessageGlobal()
const text = (key: string) => globalLocaleMsg(`tazu.${key}`)

/** Turns what the user tells of the coming talk into a framework of talking points. */
export function usePreparation() {
  const isCheckingSensitive = ref(false)
  const isConfirming = ref(false)
  /** The background that has passed the check. */
  const question = ref('')
  /** What is shown and edited: the AI's draft, or the background itself. */
  const frameworkContent = ref('')
  const isGenerating = ref(false)
  const currentContentId = ref('')
  const remainingRetries = ref(MAX_RETRY)
  /** The last draft of the AI as it came. */
  const fullGeneratedContent = ref('')
  /** The confirmed framework, as the next session names it. */
  const profileId = ref('')
  const generations = useLatestOnly()
  /** The check of the background and the confirmation of the framework, for which the user waits. */
  const steps = useLatestOnly()

  /** Answers whether the background may be used. */
  async function submitQuestion(background: string) {
    const trimmed = background.trim()
    if (trimmed.length > MAX_CHARS) {
      toast.warning(text('inputTooLongWarning'))
      return false
    }
    const turn = steps.begin()
    isCheckingSensitive.value = true
    try {
      const { passed, allMatches = [] } = await checkSensitiveWord(trimmed, turn.signal)
      if (!turn.isLatest) return false
      if (passed) question.value = trimmed
      else toast.warning(text(allMatches.length ? 'sensitiveDetected' : 'sensitiveDetectedGeneric'))
      return passed
    } catch {
      if (turn.isLatest) toast.error(text('checkSensitiveError'))
      return false
    } finally {
      if (turn.isLatest) isCheckingSensitive.value = false
    }
  }

  /** Only the latest generation leaves a trace, whichever ends last. */
  async function generate(begin: (signal: AbortSignal) => Promise<string>) {
    const turn = generations.begin()
    isGenerating.value = true
    try {
      const contentId = await begin(turn.signal)
      const draft = await pollDraft(contentId, turn.signal)
      if (!turn.isLatest) return
      if (!draft) throw new Error()
      fullGeneratedContent.value = draft
      frameworkContent.value = draft
    } catch (error) {
      if (!turn.isLatest) return
      showGenerationFailure(error)
      // The user goes on with the own words.
      frameworkContent.value ||= question.value
    } finally {
      if (turn.isLatest) isGenerating.value = false
    }
  }

  async function generateFramework() {
    if (!question.value.trim()) return
    await generate(async signal => {
      const { contentId } = await createSessionContext(question.value, signal)
      if (signal.aborted) throw signal.reason
      currentContentId.value = contentId
      remainingRetries.value = MAX_RETRY
      return contentId
    })
  }

  async function retryFramework(reason: RetryReason) {
    const contentId = currentContentId.value
    if (!contentId) return
    await generate(async signal => {
      const reply = await retrySessionContext({ contentId, reason }, signal)
      if (signal.aborted) throw signal.reason
      remainingRetries.value = reply.remainingRetries
      return reply.contentId
    })
  }

  /**
   * Answers whether the framework is confirmed, or there is none to confirm. Tells the user if not,
   * unless the framework has been given up meanwhile.
   */
  async function confirmFramework() {
    const confirmedText = frameworkContent.value
    if (!confirmedText.trim()) {
      profileId.value = ''
      return true
    }
    const turn = steps.begin()
    isConfirming.value = true
    try {
      const contentId = currentContentId.value || undefined
      const confirmed = await confirmSessionContext({ contentId, confirmedText }, turn.signal)
      if (!turn.isLatest) return false
      if (!confirmed.profileId) throw new Error('The service named no profile')
      profileId.value = confirmed.profileId
      return true
    } catch {
      if (turn.isLatest) toast.error(text('confirmContentError'))
      return false
    } finally {
      if (turn.isLatest) isConfirming.value = false
    }
  }

  function abortGenerating() {
    generations.cancel()
    isGenerating.value = false
  }

  /** Whoever still waits for a check or a confirmation is told that it has not succeeded. */
  function abortSteps() {
    steps.cancel()
    isCheckingSensitive.value = false
    isConfirming.value = false
  }

  function resetPrepareState() {
    abortGenerating()
    abortSteps()
    question.value = ''
    frameworkContent.value = ''
    currentContentId.value = ''
    remainingRetries.value = MAX_RETRY
    fullGeneratedContent.value = ''
    profileId.value = ''
  }

  return {
    isCheckingSensitive,
    isConfirming,
    question,
    frameworkContent,
    isGenerating,
    currentContentId,
    remainingRetries,
    fullGeneratedContent,
    profileId,
    submitQuestion,
    generateFramework,
    retryFramework,
    confirmFramework,
    abortGenerating,
    abortSteps,
    resetPrepareState,
  }
}

function showGenerationFailure(error: unknown) {
  if (error instanceof DraftTimeout) return toast.error(text('generateTimeout'))
  // The request layer has already told of these.
  if (error instanceof TransferError && ['network', 'timeout'].includes(error.reason)) return
  const isOwnWords = error instanceof RefusalError || error instanceof TransferError
  const reason = !isOwnWords && error instanceof Error ? error.message : ''
  toast.error(reason || text('generateError'))
}
