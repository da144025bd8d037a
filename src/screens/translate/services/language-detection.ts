import { type LengthPrefixedFrame, readReply } from '@/common/speech-cloud-frame'
import { TextService } from '../../foundation/speech-cloud'

export interface LanguageDetectionEvents {
  /** The languages that the text may be in, the most likely first; none when the service can't tell. */
  onDetected: (languages: string[], text: string) => void
  onFailure: () => void
}

/** Asks the speech cloud what language a text is in; a new question replaces the one before. */
export function createLanguageDetection(events: LanguageDetectionEvents) {
  const socket = new TextService({
    service: 'langDetect',
    onFrame: receive,
    onUnreachable: fail,
    onInterrupted: fail,
    onSilence: fail,
  })

  const detect = (text: string) =>
    socket.ask({ cid: crypto.randomUUID(), text, createParam: stamp => stamp })

  function receive({ header }: LengthPrefixedFrame) {
    const { question } = socket
    if (!question) return
    const { cid, t, d, recoglangs } = readReply(header)
    if (d !== 'Success') return void socket.handleRefusal(fail)
    if (cid !== question.cid || t !== 'langrecog') return
    cancel()
    events.onDetected(recoglangs, question.text)
  }

  function fail() {
    cancel()
    events.onFailure()
  }

  const cancel = () => socket.forgetRequest()

  return { detect, cancel, close: () => socket.close() }
}
