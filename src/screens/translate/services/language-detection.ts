import { aiPlatformConfig } from '@/common/platform-config'
import { type PlatformFrame, readReply } from '@/common/platform-frame'
import { TextService } from '../../foundation/platform'

export interface LanguageDetectionEvents {
  /** The languages that the text may be in, the most likely first; none when the service can't tell. */
  onDetected: (languages: string[], text: string) => void
  onFailure: () => void
  /** The service can't be reached; the user has been told. */
  onUnreachable: () => void
}

/** Asks the platform what language a text is in; a new question replaces the one before. */
export function createLanguageDetection(events: LanguageDetectionEvents) {
  let request: { cid: string; text: string } | undefined

  const socket = new TextService({
    address: aiPlatformConfig.langDetect,
    onFrame: receive,
    onUnreachable() {
      request = undefined
      events.onUnreachable()
    },
    onInterrupted: fail,
    onSilence: fail,
  })

  function detect(text: string) {
    const cid = crypto.randomUUID()
    request = { cid, text }
    return socket.ask({ cid, text, createParam: stamp => stamp })
  }

  function receive({ header }: PlatformFrame) {
    if (!request) return
    const { cid, t, d, recoglangs } = readReply(header)
    if (d !== 'Success') return void socket.handleRefusal(fail)
    if (cid !== request.cid || t !== 'langrecog') return
    const { text } = request
    cancel()
    events.onDetected(recoglangs, text)
  }

  function fail() {
    cancel()
    events.onFailure()
  }

  function cancel() {
    request = undefined
    socket.forgetRequest()
  }

  function close() {
    request = undefined
    socket.close()
  }

  return { detect, cancel, close }
}
