/*
 * Holds the state of one AI summary, which comes in one of two ways: streamed over a socket, or
 * polled by its id until the service has finished. Both ways take a new request version, bind the
 * request and then move the status on from 'connecting'. Every asynchronous step checks that
 * version before it touches the state, because a later request, an abort or a reset may have
 * overtaken it. A failure ends in setError, which also closes the socket. A retry is a new start
 * built from the last request.
 */
import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { dataOf, RefusalError } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import { type AiSummaryQueryResult, fetchAiSummary, fetchAiSummaryWebSocketLink } from './api'
import { type AiSummaryServerFrame, SummarySocket } from './summary-socket'

const AI_SUMMARY_MODEL = 'deepseek-v3-pub'
const AI_SUMMARY_DEVICE_ID = 'K7M2R9W4H3P8N5X6'
const AI_SUMMARY_REGENERATE_LIMIT = 4
/**
 * Covers fetching the link and opening the socket together, as the timer is set once before both.
 */
const CONNECT_TIMEOUT = 10_000
/** The model may think for a while before it writes on. */
const SILENCE_LIMIT = 120_000
const QUERY_PROCESSING_POLL_INTERVAL = 1000
/**
 * Attempts run from 0 to 60, so there are up to 61 queries with 60 pauses of a second between
 * them.
 */
const QUERY_PROCESSING_POLL_LIMIT = 60

const CHINESE = 'cmn-Hans-CN'
const ENGLISH = 'en-US'

export type SummaryLanguage = typeof CHINESE | typeof ENGLISH
const isSummaryLanguage = (code: unknown): code is SummaryLanguage =>
  code === CHINESE || code === ENGLISH

/** Reasons for another summary that ask for it in a certain language. */
export const languageTags = { [CHINESE]: '重新生成中文内容', [ENGLISH]: '重新生成英文内容' }

export interface AiSummaryRequest {
  recordId: string
  /** Language of the record. */
  source: string
  target: SummaryLanguage
  /** An existing summary that is to be shown. */
  summaryId?: string
  feedbackTag?: string
}

type AiSummaryStatus = 'idle' | 'connecting' | 'streaming' | 'success' | 'error' | 'aborted'

const failures = {
  AI_SUMMARY_TIMEOUT: 'AI summary connection timed out',
  AI_SUMMARY_LINK_ERROR: 'AI summary WebSocket link could not be retrieved',
  AI_SUMMARY_SEND_ERROR: 'AI summary request failed',
  AI_SUMMARY_INVALID_RESPONSE: 'AI summary response could not be parsed',
  AI_SUMMARY_NETWORK_ERROR: 'AI summary network error',
  AI_SUMMARY_CLOSED: 'AI summary connection closed',
  AI_SUMMARY_ERROR: 'AI summary generation failed',
  AI_SUMMARY_QUERY_ERROR: 'AI summary could not be loaded',
}

/** The summary of one record at a time: written by the service while it is read, or loaded. */
export const useDataCenterAiSummaryStore = defineStore('data-center-ai-summary', () => {
  const user = useUserStore()

  const status = ref<AiSummaryStatus>('idle')
  /** As far as it has arrived. */
  const markdown = ref('')
  const errorCode = ref<string | null>(null)
  const errorMessage = ref<string | null>(null)
  const summaryId = ref<string | null>(null)
  const boundRecordId = ref<string | null>(null)
  const targetLanguage = ref<SummaryLanguage>(CHINESE)
  const remainingRegenerationCount = ref(AI_SUMMARY_REGENERATE_LIMIT)

  const isGenerating = computed(() => ['connecting', 'streaming'].includes(status.value))
  const hasResult = computed(() => status.value === 'success' && markdown.value !== '')

  let socket: SummarySocket | undefined
  let silenceTimer: ReturnType<typeof setTimeout> | undefined
  let pollTimer: ReturnType<typeof setTimeout> | undefined
  // Resolves the pause between two polls, so that an overtaken loadExisting can wake up and
  // return.
  let endWait: (() => void) | undefined
  /** Whatever belongs to an earlier version may change nothing any more. */
  let requestVersion = 0
  let lastRequest: AiSummaryRequest | undefined
  // Highest place in the text taken so far; 0 means that no text has arrived.
  let lastSeq = 0

  /** Gives the service so long for its next word: a connection that the network has lost may look open. */
  function awaitReply(limit = SILENCE_LIMIT) {
    clearTimeout(silenceTimer)
    silenceTimer = setTimeout(() => setError('AI_SUMMARY_TIMEOUT'), limit)
  }

  function closeSocket() {
    clearTimeout(silenceTimer)
    // The socket drops its handlers as it closes, so closing here doesn't come back as
    // AI_SUMMARY_CLOSED.
    socket?.close()
    socket = undefined
  }

  /** Ends what runs and gives the function that tells whether the new request is still the one. */
  function nextVersion() {
    clearTimeout(pollTimer)
    // With its timer cleared, the pause would never end by itself. The loop resumes only after
    // this function has raised the version, so it finds itself outdated and leaves.
    endWait?.()
    endWait = undefined
    closeSocket()
    const version = ++requestVersion
    return () => version === requestVersion
  }

  function setError(code: string, message?: string | null) {
    errorCode.value = code
    // An empty message counts as none. A code that is not in the table, such as one from the
    // service, then leaves the message null.
    errorMessage.value = message || failures[code as keyof typeof failures] || null
    status.value = 'error'
    closeSocket()
  }

  /** The code and the words of a refusal, or what stands for every other failure. */
  function failWith(failure: keyof typeof failures, error: unknown) {
    const { code, message } = error instanceof RefusalError ? error : {}
    setError(code ?? failure, message || failures[failure])
  }

  function updateRemainingRegenerationCount(used: unknown) {
    if (typeof used !== 'number' || !Number.isFinite(used)) return
    // Two used leave two of four; 1.9 counts as 1, and six used leave 0 rather than -2.
    const counted = Math.max(0, Math.floor(used))
    remainingRegenerationCount.value = Math.max(0, AI_SUMMARY_REGENERATE_LIMIT - counted)
  }

  function bind(request: AiSummaryRequest) {
    // A copy, so that a retry isn't affected when the caller changes its object later.
    lastRequest = { ...request }
    boundRecordId.value = request.recordId
    targetLanguage.value = request.target
    markdown.value = ''
    summaryId.value = request.summaryId ?? null
    errorCode.value = null
    errorMessage.value = null
    lastSeq = 0
    status.value = 'connecting'
  }

  // Any summaryId is left out, since a new summary gets its id from the service's frames.
  async function start({ summaryId: _, ...request }: AiSummaryRequest) {
    if (!request.recordId || isGenerating.value) return
    // Must come before bind, which overwrites boundRecordId. For the same record the count stays,
    // so what a retry has deducted is kept.
    if (request.recordId !== boundRecordId.value) {
      remainingRegenerationCount.value = AI_SUMMARY_REGENERATE_LIMIT
    }
    const isCurrent = nextVersion()
    bind(request)
    awaitReply(CONNECT_TIMEOUT)
    // A timeout sets the status to 'error' without raising the version. Checking the version alone
    // would let a late link still open a socket.
    const isConnecting = () => isCurrent() && status.value === 'connecting'
    try {
      const link = dataOf(await fetchAiSummaryWebSocketLink())
      if (!isConnecting()) return
      if (!link?.wsPath) return setError('AI_SUMMARY_LINK_ERROR')
      connect(link.wsPath, request)
    } catch (error) {
      if (isConnecting()) failWith('AI_SUMMARY_LINK_ERROR', error)
    }
  }

  function connect(wsPath: string, request: AiSummaryRequest) {
    const own = new SummarySocket({
      wsPath,
      onOpen() {
        try {
          // Sending can throw; the status becomes 'streaming' only once the request is out. From
          // here the longer silence limit replaces the connection limit.
          own.send(startFrame(request))
          awaitReply()
          status.value = 'streaming'
        } catch {
          setError('AI_SUMMARY_SEND_ERROR')
        }
      },
      onFrame: handleFrame,
      onUnreadable: () => setError('AI_SUMMARY_INVALID_RESPONSE'),
      // A browser follows an error with a close event. As setError closes the socket and detaches
      // its handlers, that event can't replace this code with AI_SUMMARY_CLOSED.
      onError: () => setError('AI_SUMMARY_NETWORK_ERROR'),
      onClose: () => setError('AI_SUMMARY_CLOSED'),
    })
    socket = own
  }

  const startFrame = ({ recordId, source, target, feedbackTag }: AiSummaryRequest) => ({
    type: 'START',
    traceId: crypto.randomUUID(),
    recordIds: [recordId],
    content: '',
    scene: 'ist',
    source,
    target,
    model: AI_SUMMARY_MODEL,
    deviceId: AI_SUMMARY_DEVICE_ID,
    stream: true,
    exparam: {},
    ...(feedbackTag && { feedbackTag }),
  })

  function handleFrame({ type, data }: AiSummaryServerFrame) {
    // Comes first because the final frames clear this timer again through closeSocket; set after
    // them, it would turn a finished summary into a timeout.
    awaitReply()
    updateRemainingRegenerationCount(data.recordBenefitUsed)
    if (type === 'REMOTE_META') takeSummaryId(data.summaryId)
    if (type === 'DELTA') takeText(data)
    if (type === 'DONE') {
      // The id has to be taken before the refresh below, which reads it from the state and does
      // nothing without one.
      takeSummaryId(data.summaryId)
      status.value = 'success'
      closeSocket()
      void refreshSummaryMetadata()
    }
    if (type === 'ERROR') {
      const code = typeof data.code === 'string' ? data.code : 'AI_SUMMARY_ERROR'
      const message = typeof data.message === 'string' ? data.message : failures.AI_SUMMARY_ERROR
      setError(code, message)
    }
    if (type === 'CANCELED') {
      status.value = 'aborted'
      closeSocket()
    }
  }

  /** Frames may come twice, or after later ones. */
  function takeText({ seq, delta }: Record<string, unknown>) {
    // After place 3, a second frame 3 is dropped; 5 is taken, and a 4 that follows it is dropped.
    // A frame without a number counts as the next one, here 6.
    const place = typeof seq === 'number' ? seq : lastSeq + 1
    if (place <= lastSeq) return
    lastSeq = place
    if (typeof delta === 'string') markdown.value += delta
  }

  function takeSummaryId(id: unknown) {
    if (typeof id === 'string' && id) summaryId.value = id
  }

  /** The service counts a summary only when it is complete. */
  async function refreshSummaryMetadata() {
    const id = summaryId.value
    const recordId = boundRecordId.value
    if (!id || !recordId) return
    // Reads the version without raising it: this query accompanies a finished summary and must not
    // end anything, but its reply is ignored once another request has begun.
    const version = requestVersion
    try {
      const data = dataOf(await fetchAiSummary({ summaryId: id, recordId }))
      if (version !== requestVersion || !data) return
      updateRemainingRegenerationCount(data.recordBenefitUsed)
      takeSummaryId(data.summaryId)
    } catch {
      // The summary is there; only its count may be old.
    }
  }

  async function loadExisting(request: AiSummaryRequest) {
    const { recordId, summaryId: id } = request
    if (!id || !recordId || isGenerating.value) return
    const isCurrent = nextVersion()
    remainingRegenerationCount.value = AI_SUMMARY_REGENERATE_LIMIT
    bind(request)
    try {
      for (let attempt = 0; attempt <= QUERY_PROCESSING_POLL_LIMIT; attempt++) {
        const data = dataOf(await fetchAiSummary({ summaryId: id, recordId }))
        if (!isCurrent()) return
        if (!data) return setError('AI_SUMMARY_QUERY_ERROR')
        updateRemainingRegenerationCount(data.recordBenefitUsed)
        // Any status other than PROCESSING, even a missing one, counts as finished; takeResult
        // then decides by the text.
        if (data.status?.toUpperCase() !== 'PROCESSING') return takeResult(data)
        status.value = 'streaming'
        // No pause follows the last attempt, so the timeout is reported at once.
        if (attempt < QUERY_PROCESSING_POLL_LIMIT) await waitForProcessing()
        if (!isCurrent()) return
      }
      setError('AI_SUMMARY_TIMEOUT', 'AI summary query timed out')
    } catch (error) {
      if (isCurrent()) failWith('AI_SUMMARY_QUERY_ERROR', error)
    }
  }

  const waitForProcessing = () =>
    new Promise<void>(resolve => {
      endWait = resolve
      pollTimer = setTimeout(resolve, QUERY_PROCESSING_POLL_INTERVAL)
    })

  function takeResult({ invalidSummary, result, summaryId: id, target }: AiSummaryQueryResult) {
    const text = typeof result === 'string' ? result : ''
    // For an invalid summary the text is the reason and becomes the error message; a blank one
    // leaves the message null.
    if (invalidSummary || !text.trim()) return setError('AI_SUMMARY_INVALID', text.trim())
    takeSummaryId(id)
    if (isSummaryLanguage(target)) targetLanguage.value = target
    markdown.value = text
    status.value = 'success'
  }

  /** Makes the last summary again; without a reason, in the other language. */
  function retry(feedbackTag?: string) {
    if (!lastRequest || isGenerating.value || remainingRegenerationCount.value <= 0) return
    // Deducted at once, before the service has answered; a later recordBenefitUsed replaces the
    // estimate.
    remainingRegenerationCount.value -= 1
    const present = targetLanguage.value
    // From an English summary, no reason given means the Chinese tag and thus a Chinese target. A
    // tag that belongs to neither language keeps the present one.
    const tag = feedbackTag ?? languageTags[present === ENGLISH ? CHINESE : ENGLISH]
    const wanted = ([CHINESE, ENGLISH] as const).find(language => languageTags[language] === tag)
    void start({ ...lastRequest, target: wanted ?? present, feedbackTag: tag })
  }

  function abort() {
    // A finished summary has neither a socket nor a running status, so it keeps its 'success'.
    if (!socket && !isGenerating.value) return
    // The stop message needs an open socket, so it goes out before nextVersion closes it.
    socket?.cancel()
    nextVersion()
    status.value = 'aborted'
  }

  function reset() {
    socket?.cancel()
    nextVersion()
    status.value = 'idle'
    markdown.value = ''
    errorCode.value = null
    errorMessage.value = null
    summaryId.value = null
    boundRecordId.value = null
    remainingRegenerationCount.value = AI_SUMMARY_REGENERATE_LIMIT
    lastRequest = undefined
    lastSeq = 0
  }

  // A summary must not outlast the session in which it was made.
  watch(() => user.session, reset)

  return {
    status,
    markdown,
    errorCode,
    errorMessage,
    summaryId,
    boundRecordId,
    targetLanguage,
    remainingRegenerationCount,
    isGenerating,
    hasResult,
    start,
    loadExisting,
    retry,
    abort,
    reset,
  }
})
