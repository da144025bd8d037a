import {
  type LengthPrefixedFrame,
  readReply,
  SENSITIVE_CONTENT,
  SUCCESS,
  UNSUPPORTED_LANGUAGE,
} from '@/common/speech-cloud-frame'
import { type Stamp, StreamedText, TextService } from '../../foundation/speech-cloud'
import { useUserStore } from '../../foundation/user-store'

/** What the user reads of it depends on the code, which is the service's own or one of the client's. */
export class TerminologyTranslationError extends Error {
  override name = 'TerminologyTranslationError'

  constructor(readonly code: string) {
    super(`Terminology translation failed: ${code}`)
  }
}

interface Term {
  text: string
  source: string
  target: string
}

/** Translates terms, one at a time, over one socket that opens with the first of them. */
export function createTerminologyTranslationClient() {
  const user = useUserStore()
  let result = new StreamedText()
  let succeed = (_text: string) => {}
  let reject = (_error: Error) => {}

  const socket = new TextService({
    service: 'textTrans',
    onFrame: receive,
    onUnreachable: () => fail('TIMEOUT'),
    onInterrupted: () => fail('NETWORK'),
    onSilence: () => fail('TIMEOUT'),
  })

  function translate({ text, source, target }: Term) {
    result = new StreamedText()
    const createParam = (stamp: Stamp) => ({
      savetransrecord: false,
      source: [source],
      target,
      rwflag: false,
      ...stamp,
      llmparam: { usellm: true },
      extparam: { enterpriseId: user.workspace?.enterpriseId },
    })
    void socket.ask({ cid: crypto.randomUUID(), text, createParam })
    return new Promise<string>((...callbacks) => {
      ;[succeed, reject] = callbacks
    })
  }

  function receive({ header }: LengthPrefixedFrame) {
    const { cid, t, c, d, r = '', pgs, l } = readReply(header)
    if (cid !== socket.question?.cid || t !== 'its') return
    if (c === SENSITIVE_CONTENT || c === UNSUPPORTED_LANGUAGE) return fail(c)
    if (c !== SUCCESS && d !== 'Success') return void socket.handleRefusal(() => fail(c))
    result.add(r, pgs)
    if (!l) return socket.awaitReply()
    socket.forgetRequest()
    succeed(`${result}`)
  }

  function fail(code: string) {
    socket.forgetRequest()
    reject(new TerminologyTranslationError(code))
  }

  return { translate, dispose: () => socket.close() }
}
