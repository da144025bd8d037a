import { aiPlatformConfig } from '@/common/speech-cloud-config'
import {
  decodeFrame,
  readReply,
  SENSITIVE_CONTENT,
  SUCCESS,
  UNSUPPORTED_LANGUAGE,
} from '@/common/speech-cloud-frame'
import {
  createEnvelope,
  replaceLogin,
  type Stamp,
  StreamedText,
} from '../../foundation/speech-cloud'
import { useUserStore } from '../../foundation/user-store'

const CONNECT_TIMEOUT = 5000
const TRANSLATE_TIMEOUT = 8000

/** The messages are for logs; what the user reads depends on the code. */
export class TerminologyTranslationError extends Error {
  override name = 'TerminologyTranslationError'

  constructor(
    message: string,
    readonly code = 'UNKNOWN',
  ) {
    super(message)
  }
}

interface Term {
  text: string
  source: string
  target: string
}

interface PendingTranslation {
  envelope: Parameters<typeof replaceLogin>[0]
  result: StreamedText
  timer?: ReturnType<typeof setTimeout>
  succeed: (text: string) => void
  fail: (error: TerminologyTranslationError) => void
}

const refusals: Partial<Record<string, string>> = {
  [SENSITIVE_CONTENT]: 'Sensitive terminology',
  [UNSUPPORTED_LANGUAGE]: 'Language pair is not supported',
}

/** Translates single terms over one socket, which opens with the first of them. */
export function createTerminologyTranslationClient() {
  const user = useUserStore()
  const pending = new Map<string, PendingTranslation>()
  let socket: WebSocket | undefined
  let connecting: Promise<WebSocket> | undefined
  let isDisposed = false

  function connect() {
    if (isDisposed) throw new TerminologyTranslationError('Client has been disposed', 'DISPOSED')
    if (socket?.readyState === WebSocket.OPEN) return socket
    connecting ??= open()
    return connecting
  }

  function open() {
    const opened = new WebSocket(`${aiPlatformConfig.textTrans}?ts=${Date.now()}`)
    opened.binaryType = 'arraybuffer'
    opened.onmessage = ({ data }) => receive(data)
    socket = opened

    return new Promise<WebSocket>((resolve, reject) => {
      const fail = (message: string, code: string) => {
        leave(opened)
        reject(new TerminologyTranslationError(message, isDisposed ? 'DISPOSED' : code))
      }
      const timer = setTimeout(
        () => fail('WebSocket connection timed out', 'CONNECT_TIMEOUT'),
        CONNECT_TIMEOUT,
      )
      opened.onopen = () => {
        clearTimeout(timer)
        connecting = undefined
        resolve(opened)
      }
      opened.onclose = () => {
        clearTimeout(timer)
        fail('WebSocket connection closed', 'NETWORK')
      }
    })
  }

  /** A socket that has been replaced takes nothing with it. */
  function leave(left: WebSocket) {
    left.close()
    if (socket !== left) return
    socket = undefined
    connecting = undefined
    failAll('NETWORK')
  }

  function failAll(code: string) {
    for (const cid of [...pending.keys()]) {
      end(cid)?.fail(new TerminologyTranslationError('Terminology translation failed', code))
    }
  }

  async function translate({ text, source, target }: Term) {
    await connect()
    const cid = crypto.randomUUID()
    const envelope = await createEnvelope(cid, text, ({ timestamp, token }: Stamp) => ({
      savetransrecord: false,
      source: [source],
      target,
      rwflag: false,
      timestamp,
      token,
      llmparam: { usellm: true },
      extparam: { enterpriseId: user.workspace?.enterpriseId },
    }))
    // A closed socket takes a message without a word, and this one may have closed since.
    const current = await connect()
    return new Promise<string>((succeed, fail) => {
      pending.set(cid, { envelope, result: new StreamedText(), succeed, fail })
      awaitReply(cid)
      current.send(JSON.stringify(envelope))
    })
  }

  function awaitReply(cid: string) {
    const translation = pending.get(cid)
    if (!translation) return
    clearTimeout(translation.timer)
    translation.timer = setTimeout(() => {
      end(cid)?.fail(
        new TerminologyTranslationError('Terminology translation timed out', 'TIMEOUT'),
      )
      // A connection that the network has lost may look open for minutes.
      if (socket && pending.size === 0) leave(socket)
    }, TRANSLATE_TIMEOUT)
  }

  function end(cid: string) {
    const translation = pending.get(cid)
    clearTimeout(translation?.timer)
    pending.delete(cid)
    return translation
  }

  function receive(data: ArrayBuffer) {
    let reply: ReturnType<typeof readReply>
    try {
      reply = readReply(decodeFrame(data).header)
    } catch (error) {
      console.warn('Unreadable reply dropped:', error)
      return
    }
    const { cid, t, c, d, r = '', pgs, l } = reply
    const translation = pending.get(cid)
    if (!translation || t !== 'its') return
    if (refusals[c] || (c !== SUCCESS && d !== 'Success')) {
      const message = refusals[c] ?? 'Terminology translation failed'
      // Perhaps only the login has ended, which the user learns then.
      if (!refusals[c]) void replaceLogin(translation.envelope)
      end(cid)?.fail(new TerminologyTranslationError(message, c))
      return
    }
    translation.result.add(r, pgs)
    if (l) end(cid)?.succeed(`${translation.result}`)
    else awaitReply(cid)
  }

  function dispose() {
    isDisposed = true
    failAll('DISPOSED')
    socket?.close()
    socket = undefined
  }

  return { translate, dispose }
}
