/** Has the greeting spoken by the speech cloud, as the Opus frames that the earbuds play. */
import { newId } from '@/common/new-id'
import { requestBase, SUCCESS } from '@/common/speech-cloud-frame'
import type { AiSimulVoiceOption } from '../../../bridge/contract'
import type { OpenSocket, Socket } from '../../../socket'
import {
  type CreateOpusEncoder,
  GREETING_PCM_TO_OPUS_PROFILE,
  PcmToOpusEncoder,
} from '../sound/pcm-to-opus-encoder'
import { decodeBinaryFrame } from './frame'
import type { AiSimulProtocolConfig } from './protocol'
import { readRouteReply } from './route-reply'

/**
 * Covers everything from opening the socket to the last reply.
 */
const REQUEST_TIMEOUT_MS = 10_000
const HEADSET_PACKET_MAX_OPUS_FRAMES = 12

interface GreetingRequest extends AiSimulVoiceOption {
  endpoint: string
  protocol: AiSimulProtocolConfig
  login: { uid: string; session: string }
  text: string
  lang: string
}

/**
 * The fields hold a single request, so calls of `synthesize` must not overlap: a second one would
 * replace the socket and the cancel function of the first.
 */
export class GreetingTtsClient {
  #socket: Socket | undefined
  #cancel: (() => void) | undefined
  #session = ''

  constructor(
    private readonly openSocket: OpenSocket,
    private readonly createEncoder: CreateOpusEncoder,
  ) {}

  getSessionId = () => this.#session || undefined

  async synthesize(request: GreetingRequest): Promise<Uint8Array[]> {
    this.#session = ''
    const encoder = new PcmToOpusEncoder(GREETING_PCM_TO_OPUS_PROFILE, this.createEncoder)
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise((resolve, reject) => {
        // Once the promise is settled, a further call has no effect, so a socket lost after the
        // last reply does no harm.
        const fail = (message: string) => reject(new Error(message))
        timer = setTimeout(fail, REQUEST_TIMEOUT_MS, 'Greeting TTS timed out')
        this.#cancel = () => fail('Greeting TTS was cancelled')
        const cid = newId()
        const frames: Uint8Array[] = []
        // Socket callbacks run after the promise's executor has returned, so an error thrown in
        // them would not reject the promise by itself.
        const attempt = (step: () => void) => {
          try {
            step()
          } catch (error) {
            reject(error)
          }
        }
        this.#socket = this.openSocket(request.endpoint, {
          onOpen: () => attempt(() => this.#socket?.send(greetingMessage(cid, request))),
          onMessage: message =>
            attempt(() => {
              if (this.#receive(message, cid, encoder, frames)) resolve(frames)
            }),
          onLost: () => fail('Greeting TTS closed before completion'),
        })
      })
    } finally {
      // Runs after success, failure, timeout and cancellation alike, so no timer, socket or
      // encoder outlives the request.
      clearTimeout(timer)
      this.#cancel = undefined
      this.#socket?.letGo()
      this.#socket = undefined
      encoder.close()
    }
  }

  /**
   * Rejects the request in progress, and its `finally` does the clearing up. Does nothing when
   * none is running.
   */
  close() {
    this.#cancel?.()
  }

  /** Collects the frames of a reply; answers whether it was the last. */
  #receive(
    message: Uint8Array<ArrayBuffer>,
    cid: string,
    encoder: PcmToOpusEncoder,
    frames: Uint8Array[],
  ) {
    const { meta, payload } = decodeBinaryFrame(message)
    const reply = readRouteReply(meta)
    // A reply without an ID is accepted; one with another ID is skipped and does not count as the
    // last.
    if (reply.cid && reply.cid !== cid) return false
    const session = reply.session || meta.sid
    if (typeof session === 'string' && session) this.#session = session
    if (reply.code && reply.code !== SUCCESS)
      throw new Error(reply.detail || `Greeting TTS service error: ${reply.code}`)
    // Comes before the check for the last reply, which may carry sound itself. The encoder may
    // answer with any number of frames, also none.
    if (reply.type === 'tts') frames.push(...encoder.push(payload))
    if (!reply.isLast) return false
    // Fetches what the encoder still holds, so that the end of the greeting is not lost.
    frames.push(...encoder.flush())
    if (frames.length === 0) throw new Error('Greeting TTS returned no audio')
    return true
  }
}

/**
 * The request is sent as JSON text, while the replies are read as binary frames. The sound is
 * asked for as raw 16-bit mono at 16 kHz, which the encoder turns into Opus.
 */
function greetingMessage(
  cid: string,
  { protocol, login, text, lang, voiceName, speed }: GreetingRequest,
) {
  const auth = { ...protocol, ...login, version: protocol.pver, traceid: newId() }
  return JSON.stringify({
    cid,
    type: 'data',
    l: false,
    t: text,
    c: {
      base: requestBase(auth, 'PC', protocol.deviceId),
      param: {
        savetransrecord: false,
        extparam: {},
        lang,
        rescodec: { bit: 16, channels: 1, format: 'raw', framesize: 40, rate: 16_000 },
        speed,
        voicename: voiceName,
        token: '',
        timestamp: `${Date.now()}`,
      },
    },
  })
}

/** Pieces of the size that one feed of a player takes. */
export function batchOpusFramesForHeadset(frames: readonly Uint8Array[]) {
  const packets: Uint8Array[] = []
  // 30 frames give packets of 12, 12 and 6. `slice` stops at the end of the list, and an empty
  // list gives no packets.
  for (let start = 0; start < frames.length; start += HEADSET_PACKET_MAX_OPUS_FRAMES)
    packets.push(Buffer.concat(frames.slice(start, start + HEADSET_PACKET_MAX_OPUS_FRAMES)))
  return packets
}
