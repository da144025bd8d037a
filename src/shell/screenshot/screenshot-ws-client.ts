/**
 * One exchange with the image translation service: the picture goes out, texts and the translated
 * picture come back. A broken connection is made again a few times, within the time of the request.
 */
import { release } from 'node:os'
import {
  decodeFrame,
  encodeFrame,
  type FrameHeader,
  readReply,
  SUCCESS,
} from '@/common/speech-cloud-frame'
import type { ServiceAuth } from '../bridge/contract'
import { withoutSecrets } from '../log-file'
import { openSocket, type Socket } from '../socket'
import { isMac, isWindows } from '../system'
import { wsLog } from './ws-log'

/** "closed" and "error" are final for the request. */
type ScreenshotWsStatus =
  'idle' | 'connecting' | 'sending' | 'waiting' | 'closing' | 'closed' | 'error'

interface ScreenshotTranslateOptions {
  wsUrl: string
  auth: ServiceAuth
  sourceLang: string
  targetLang: string
}

interface ScreenshotTranslateOutcome {
  translatedImage: Uint8Array
  originalText?: string
  translatedText?: string
}

/** A refusal by the service. */
export class ServiceError extends Error {
  constructor(
    readonly code: string,
    description: string,
  ) {
    super(description || `翻译服务错误 (${code})`)
  }
}

/**
 * Set once in translate, so it covers all connections and the waits between them, not each one
 * separately.
 */
const REQUEST_TIMEOUT = 30_000
/**
 * Not counting the first connection, so there are four at most.
 */
const MAX_RECONNECT = 3
/** What the service calls the pictures' format, whatever it really is. */
const FORMAT = 'jpg'

/**
 * Once the socket opens, the data frame goes out and replies fill #outcome. The "ocrld" reply
 * makes the client send its close frame, and the "ctr" reply after that completes the request.
 * Whichever comes first, success, refusal, timeout, abort or the last lost connection, passes
 * through #end and settles the promise.
 */
export class ScreenshotWsClient {
  readonly #image: Uint8Array
  readonly #options: ScreenshotTranslateOptions
  #socket: Socket | undefined
  #status: ScreenshotWsStatus = 'idle'
  #reconnectAttempts = 0
  #timeout: NodeJS.Timeout | undefined
  #serverSession = ''
  #outcome: Partial<ScreenshotTranslateOutcome> = {}
  /**
   * Set by translate, which therefore has to run before abort.
   */
  #settle!: { resolve(outcome: ScreenshotTranslateOutcome): void; reject(error: Error): void }

  constructor(image: Uint8Array, options: ScreenshotTranslateOptions) {
    this.#image = image
    this.#options = options
  }

  /** Called once. */
  translate() {
    return new Promise<ScreenshotTranslateOutcome>((resolve, reject) => {
      this.#settle = { resolve, reject }
      this.#timeout = setTimeout(() => {
        this.#log('error', '翻译请求超时', { status: this.#status, timeout: REQUEST_TIMEOUT })
        this.#fail(new Error('翻译请求超时'))
      }, REQUEST_TIMEOUT)
      // A throw would reject the promise by itself, but only #fail also stops the timeout and
      // marks the request as over.
      try {
        this.#connect()
      } catch (error) {
        this.#fail(error as Error)
      }
    })
  }

  abort() {
    // After the end there is nothing left to cancel, so a late call is harmless.
    if (this.#isOver) return
    this.#log('info', '翻译请求被取消', { status: this.#status })
    this.#fail(new DOMException('Aborted', 'AbortError'), 'closed')
  }

  get #isOver() {
    return this.#status === 'closed' || this.#status === 'error'
  }

  #log(level: 'info' | 'warn' | 'error', message: string, fields: object = {}) {
    wsLog(level, message, { traceid: this.#options.auth.traceid, ...fields })
  }

  #fail(error: Error, status: 'closed' | 'error' = 'error') {
    this.#end(status)
    this.#settle.reject(error)
  }

  /**
   * Leaves a waiting reconnect timer alone; that one checks #isOver when it fires.
   */
  #end(status: 'closed' | 'error') {
    this.#status = status
    clearTimeout(this.#timeout)
    this.#letGo()
  }

  #connect() {
    // Each connection starts the exchange from the beginning. Texts kept from a lost one would
    // otherwise be joined with the same texts sent again.
    this.#serverSession = ''
    this.#outcome = {}
    this.#status = 'connecting'
    const { wsUrl } = this.#options
    this.#log('info', '正在连接至 WebSocket', {
      wsUrl,
      reconnectAttempts: this.#reconnectAttempts,
    })
    this.#socket = openSocket(wsUrl, {
      onOpen: () => {
        this.#log('info', 'WebSocket 连接已建立')
        this.#status = 'sending'
        this.#sendDataFrame()
      },
      onMessage: bytes => this.#receive(bytes),
      onLost: error => {
        this.#log('warn', 'WebSocket 意外关闭', { status: this.#status })
        this.#loseConnection(error)
      },
    })
  }

  #letGo() {
    this.#socket?.letGo()
    this.#socket = undefined
  }

  #loseConnection(error: Error) {
    this.#letGo()
    this.#log('error', 'WebSocket 连接错误', {
      error: error.message,
      reconnectAttempts: this.#reconnectAttempts,
      maxReconnect: MAX_RECONNECT,
    })
    // The count goes up before each new connection, so it is 3 when the fourth one is lost, and
    // the request then fails with the last error.
    if (this.#reconnectAttempts >= MAX_RECONNECT) {
      this.#log('error', '重连次数已达上限，翻译失败', {
        totalAttempts: this.#reconnectAttempts,
        lastError: error.message,
      })
      return this.#fail(new Error(`网络异常: ${error.message}`))
    }
    const attempt = ++this.#reconnectAttempts
    // Doubles each time: attempts 1, 2 and 3 wait 1000, 2000 and 4000 milliseconds.
    const delay = 1000 * 2 ** (attempt - 1)
    this.#log('info', '准备重连', { attempt, delay })
    setTimeout(() => {
      // The request may have been cancelled or timed out during the wait; connecting then would
      // open a socket that nobody ends.
      if (!this.#isOver) this.#connect()
    }, delay)
  }

  #sendDataFrame() {
    const { sourceLang, targetLang } = this.#options
    const header = dataHeader(this.#options)
    this.#log('info', '构建 data 帧', withoutSecrets(header))
    // Needs #socket to be set, so openSocket has to return before it calls onOpen.
    this.#socket!.send(encodeFrame(header, this.#image))
    this.#status = 'waiting'
    this.#log('info', '发送 data 帧', {
      imageSize: this.#image.length,
      source: [sourceLang],
      target: targetLang,
    })
  }

  #sendCloseFrame() {
    const { traceid } = this.#options.auth
    this.#socket!.send(encodeFrame({ type: 'close', s: this.#serverSession, cid: traceid }))
    // Only from this status on does a "ctr" reply complete the request.
    this.#status = 'closing'
    this.#log('info', '发送 close 帧', { serverSession: this.#serverSession })
  }

  /**
   * A frame that can't be read is logged and skipped. The request goes on, and if nothing useful
   * follows, the timeout ends it.
   */
  #receive(bytes: Uint8Array<ArrayBuffer>) {
    try {
      const { header, payload } = decodeFrame(bytes)
      this.#handle(header, payload)
    } catch (error) {
      this.#log('error', '帧解码错误', { error: String(error) })
    }
  }

  #handle(header: FrameHeader, payload: Uint8Array) {
    const { c: code, d: description, t: type, s: session, r: text } = readReply(header)
    this.#log('info', '接收响应帧', {
      type,
      code,
      session,
      hasPayload: payload.length > 0,
      payloadSize: payload.length,
    })
    // A reply without a code counts as a success. A refusal is final and, unlike a lost
    // connection, is not tried again.
    if (code && code !== SUCCESS) {
      this.#log('error', '业务错误', { code, rawMessage: description })
      return this.#fail(new ServiceError(code, description))
    }
    // The first session that isn't empty is kept for the close frame; later ones don't replace it.
    this.#serverSession ||= session
    const outcome = this.#outcome
    // A later "ocr" text replaces the earlier one, while "its" texts are collected line by line:
    // "a" and then "b" give "a\nb". An empty "its" text adds no line.
    if (type === 'ocr' && text !== undefined) outcome.originalText = text
    if (type === 'its' && text) {
      outcome.translatedText = outcome.translatedText ? `${outcome.translatedText}\n${text}` : text
    }
    if (type === 'ocrld') {
      // An empty payload doesn't overwrite a picture, but the close frame is sent all the same;
      // #complete then decides whether there is a picture.
      if (payload.length > 0) outcome.translatedImage = payload
      this.#sendCloseFrame()
    }
    if (type === 'ctr' && this.#status === 'closing') this.#complete()
  }

  #complete() {
    const { translatedImage, originalText, translatedText } = this.#outcome
    const found = {
      hasOriginalText: Boolean(originalText),
      hasTranslatedText: Boolean(translatedText),
    }
    // Over before it settles, so the timeout is stopped and a later abort does nothing, whether or
    // not a picture came.
    this.#end('closed')
    // The texts alone are not enough: without a picture the request fails even if both arrived.
    if (!translatedImage) {
      this.#log('error', '翻译完成但未收到图片', found)
      return this.#settle.reject(new Error('未收到翻译图片'))
    }
    this.#log('info', '翻译成功', { imageSize: translatedImage.length, ...found })
    this.#settle.resolve({ translatedImage, originalText, translatedText })
  }
}

const SYSTEM_NAME = isWindows ? 'Windows' : isMac ? 'macOS' : 'Linux'

/**
 * Built anew for each connection, so the timestamp is that of the sending, while the trace id
 * stays the same across reconnects.
 */
function dataHeader({ auth, sourceLang, targetLang }: ScreenshotTranslateOptions) {
  return {
    type: 'data',
    // The service names its session only after this frame.
    s: '',
    cid: auth.traceid,
    c: {
      base: {
        appid: auth.appid,
        bizid: auth.bizid,
        modelid: auth.modelid,
        pver: auth.version,
        version: '1.0.0',
        uid: auth.uid,
        deviceid: 'default',
        df: '',
        mac: '',
        nettype: '',
        endpoint: { platform: 'PC', sysid: SYSTEM_NAME, sysver: release() },
        logooninfo: { session: auth.session, traceid: auth.traceid },
      },
      param: {
        source: [sourceLang],
        target: targetLang,
        timestamp: String(Date.now()),
        token: auth.accesskey,
        reqcodec: { format: FORMAT, bit: 16 },
        rescodec: { format: FORMAT },
        isdetail: true,
        mock: false,
        savetransrecord: false,
        llmparam: { usellm: false, autollm: true },
      },
    },
  }
}
