import {
  type LengthPrefixedFrame,
  readReply,
  SENSITIVE_CONTENT,
  type ServiceReply,
  SUCCESS,
  UNSUPPORTED_LANGUAGE,
} from '@/common/speech-cloud-frame'
import { type Stamp, StreamedText, TextService } from '../../foundation/speech-cloud'

/** "llm" is the large model, "normal" the fast one. */
export type TranslateModel = 'llm' | 'normal'

/** What a translation is made of; it stays as it was asked for, whatever the user does meanwhile. */
export interface TranslationJob {
  text: string
  source: string
  target: string
  model: TranslateModel
  /** Whether the large model serves the languages. */
  supportsLLM: boolean
  /** How the translation is to read; empty for no wish. */
  styleInstruction: string
  enterpriseId?: string
}

export interface TranslatorEvents {
  /** False refuses the reply and ends the job. */
  onLanguages: (languages: string[], job: TranslationJob) => boolean
  onText: (text: string, job: TranslationJob) => void
  onFinished: (text: string, job: TranslationJob) => void
  onFailure: (reason: 'sensitive' | 'unsupported' | 'network') => void
  /** The large model gave no answer: the same text goes to the normal one. */
  onFallback: () => void
  /** The connection was lost; the job goes on with a new one, or fails, when its silence has lasted long enough. */
  onInterrupted: () => void
}

interface Request {
  cid: string
  job: TranslationJob
  result: StreamedText
}

/** Translates one text at a time; a new job replaces the one before. */
export function createTranslator(events: TranslatorEvents) {
  let current: Request | undefined

  const socket = new TextService({
    service: 'textTrans',
    onFrame: receive,
    onUnreachable: () => fail('network'),
    onInterrupted: events.onInterrupted,
    onSilence: () => current && retryOrFail(current.job),
  })

  function translate(job: TranslationJob) {
    const cid = crypto.randomUUID()
    current = { cid, job, result: new StreamedText() }
    const createParam = (stamp: Stamp) => ({
      savetransrecord: false,
      source: [job.source],
      target: job.target,
      rwflag: false,
      ...stamp,
      llmparam: { usellm: job.model === 'llm' && job.supportsLLM },
      ...(job.styleInstruction && { styleInstruction: job.styleInstruction }),
      extparam: { enterpriseId: job.enterpriseId },
    })
    return socket.ask({ cid, text: job.text, createParam })
  }

  function retryOrFail(job: TranslationJob) {
    const isHopeless = !navigator.onLine || socket.lacksLogin
    if (job.model === 'normal' || isHopeless) return fail('network')
    events.onFallback()
    void translate({ ...job, model: 'normal' })
  }

  function receive({ header }: LengthPrefixedFrame) {
    if (!current) return
    const reply = readReply(header)
    // Its text may have been replaced meanwhile, but what the service refuses is told in any case.
    if (reply.c === SENSITIVE_CONTENT) return fail('sensitive')
    if (reply.cid !== current.cid || reply.t !== 'its') return
    if (reply.c === UNSUPPORTED_LANGUAGE) return fail('unsupported')
    if (reply.d === 'Success' || reply.c === SUCCESS) receiveText(current, reply)
    else if (reply.usellm) retryOrFail(current.job)
    else if (`${current.result}`) fail('network')
    else void socket.handleRefusal(() => fail('network'))
  }

  function receiveText(request: Request, { recoglangs, r, pgs, l }: ServiceReply) {
    const { job } = request
    socket.awaitReply()
    if (!events.onLanguages(recoglangs, job)) return cancel()
    if (r !== undefined) {
      if (job.model === 'normal') request.result = new StreamedText()
      request.result.add(r, pgs)
      events.onText(`${request.result}`, job)
    }
    if (!l) return
    cancel()
    events.onFinished(`${request.result}`, job)
  }

  function fail(reason: 'sensitive' | 'unsupported' | 'network') {
    cancel()
    events.onFailure(reason)
  }

  function cancel() {
    current = undefined
    socket.forgetRequest()
  }

  return { translate, cancel, close: () => socket.close() }
}
