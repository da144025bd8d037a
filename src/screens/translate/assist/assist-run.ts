import { computed, ref, watch } from 'vue'
import {
  type LengthPrefixedFrame,
  LOGON_FAILED,
  readReply,
  SUCCESS,
} from '@/common/speech-cloud-frame'
import type { TextRecordParams } from '../../foundation/api/records'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { SpeechCloudSocket } from '../../foundation/speech-cloud'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'
import {
  AI_ASSIST_REGENERATE_LIMIT,
  type AiAssistParam,
  type AiAssistStatus,
  buildAIAssistEnvelope,
  genTraceId,
} from './protocol'

/** The model may think for a while between two pieces of its text. */
const SILENCE_LIMIT = 30_000
/** Stands for a reply that can't be read. */
const UNREADABLE = '999999'

interface AssistRunOptions {
  /** Where the catalogue has the messages, and which codes it knows. */
  messages: { path: string; byCode: Record<string, string> }
  onText: (piece: string) => void
  onFinished?: () => void
  /** What has arrived is worth nothing: the service has refused. */
  onRefused: () => void
}

/** One request to the AI assist at a time, with a connection of its own, for one translation record. */
export function useAssistRun({ messages, onText, onFinished, onRefused }: AssistRunOptions) {
  const user = useUserStore()
  const content = useTextContentStore()
  const records = useTextTranRecordStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const status = ref<AiAssistStatus>('idle')
  const boundRecordId = ref<string | null>(null)
  /** Of the result that is being made, as the service knows it. */
  const activeExplanationId = ref('')
  /** Undefined while a record is bound whose count nobody has told. */
  const remainingRegenerationCount = ref<number | undefined>(AI_ASSIST_REGENERATE_LIMIT)
  const errorCode = ref<string>()
  const errorMessage = ref<string>()

  const isRunning = computed(() => status.value === 'connecting' || status.value === 'streaming')
  const canRegenerate = computed(
    () => (remainingRegenerationCount.value ?? 0) > 0 && !isRunning.value,
  )

  const socket = new SpeechCloudSocket({
    service: 'aiAssist',
    framed: true,
    silenceLimit: SILENCE_LIMIT,
    onFrame: receive,
    onUnreadable: () => refuse(UNREADABLE, 'decode error'),
    onUnreachable(isSlow) {
      interrupt()
      if (isSlow) showFailure()
    },
    onInterrupted: interrupt,
    onSilence: interrupt,
  })

  let lastParam: AiAssistParam | undefined

  function start(param: AiAssistParam) {
    lastParam = param
    boundRecordId.value = param.recordId
    activeExplanationId.value = ''
    clearError()
    send(param)
  }

  function send(param: AiAssistParam) {
    socket.close()
    status.value = 'connecting'
    const ids = { cid: crypto.randomUUID(), traceId: genTraceId() }
    socket.request(buildAIAssistEnvelope(param, ids))
  }

  /** Asks for the same result once more; false when there is none to go on with. */
  function resume() {
    if (!lastParam || !activeExplanationId.value || isRunning.value) return false
    send(lastParam)
    return true
  }

  function receive({ header }: LengthPrefixedFrame) {
    const { t, c, d, l } = readReply(header)
    const { explanationId, content, remainingRegenerationCount: remaining } = header
    if (typeof explanationId === 'string') activeExplanationId.value ||= explanationId
    if (l && c !== SUCCESS) return refuse(c, d)
    if (t !== 'explanation') return socket.awaitReply()
    if (typeof content === 'string' && content) {
      status.value = 'streaming'
      onText(content)
    }
    if (!l) return socket.awaitReply()
    if (typeof remaining === 'number') remainingRegenerationCount.value = remaining
    status.value = 'success'
    socket.close()
    onFinished?.()
  }

  /** The connection is gone; what has arrived stays. */
  function interrupt() {
    socket.close()
    status.value = 'error'
  }

  function refuse(code: string, description: string) {
    interrupt()
    errorCode.value = code
    errorMessage.value = description
    onRefused()
    if (code === LOGON_FAILED) user.expire()
    else toast.error(messageOf(code))
  }

  const messageOf = (code: string) =>
    globalLocaleMsg(`${messages.path}.error.${messages.byCode[code] ?? 'unknown'}`)

  function clearError() {
    errorCode.value = undefined
    errorMessage.value = undefined
  }

  function abort() {
    if (!isRunning.value) return
    socket.close()
    status.value = 'aborted'
  }

  function reset() {
    socket.close()
    lastParam = undefined
    status.value = 'idle'
    boundRecordId.value = null
    activeExplanationId.value = ''
    clearError()
  }

  /** At once, so that no frame of the run before reaches the record that follows. */
  const onOtherRecord = (listener: (recordId: string | null) => void) =>
    watch(() => records.currentRecordId, listener, { flush: 'sync' })

  /** The page is being translated anew: what was written about the translation before counts no more. */
  const onOtherTranslation = (listener: () => void) =>
    watch(
      () => content.isTranslating,
      isTranslating => {
        if (isTranslating && (isRunning.value || status.value === 'success')) listener()
      },
      { flush: 'sync' },
    )

  const onSignOut = (listener: () => void) =>
    watch(
      () => user.account,
      (_, former) => {
        if (former) listener()
      },
    )

  return {
    status,
    boundRecordId,
    activeExplanationId,
    remainingRegenerationCount,
    errorCode,
    errorMessage,
    isRunning,
    canRegenerate,
    start,
    resume,
    abort,
    reset,
    clearError,
    messageOf,
    onOtherRecord,
    onOtherTranslation,
    onSignOut,
  }
}

/** The two texts that belong together, with the language that the source is really in. */
export function textsOf({
  srcText,
  targetText,
  srcLang,
  recogLangs,
  targetLang,
}: TextRecordParams) {
  return {
    sourceText: srcText,
    targetText,
    sourceLang: recogLangs?.[0] ?? srcLang[0] ?? '',
    targetLang,
  }
}
