import type { Fields } from '../fields'
import { type Order, Orders } from '../orders'

/** The speech cloud's services as their clients call them, with the paths of their sockets. */
export const speechCloudPaths = {
  textTrans: '/text-translation',
  langDetect: '/language-detection',
  tts: '/tts/tts',
  aiAssist: '/ai-assist',
} as const

const MOST_KEPT = 1000

export type SpeechCloudService = keyof typeof speechCloudPaths

/** What happens to a request on an open socket instead of, or on top of, the usual answer. */
export interface ReplySteer extends Order {
  /** Milliseconds before the first frame. */
  delay?: number
  /** Milliseconds before each further frame, in place of the usual pace. */
  frameDelay?: number
  /** Answers with one frame of this code. */
  code?: string
  desc?: string
  /** What the frames say about the large model, in place of the truth. */
  usellm?: boolean
  /** The languages that the service claims to have detected. */
  languages?: string[]
  /** What the AI writes, in place of its own text. */
  text?: string
  /** Sends only this many frames; 0 is silence. */
  frames?: number
  /** Cuts the connection after the last frame. */
  drop?: boolean
}

/** A request as it reached a socket, and how far its answer went. */
export interface SpeechCloudRequest {
  /** The whole message as it came, parsed. */
  envelope: Fields
  /** Why the service refused it, unless a test ordered so. */
  refused?: string
  frames: number
  /** When the first frame left, in milliseconds since 1970. */
  firstFrameAt?: number
  /** Bytes of audio sent. */
  audio: number
}

/** How tests steer the speech cloud's sockets and see what reached them. */
export class SpeechCloudSteering extends Orders<SpeechCloudService, ReplySteer> {
  private arrived: { service: SpeechCloudService; request: SpeechCloudRequest }[] = []

  /** What arrived, oldest first. */
  requests(service: SpeechCloudService): SpeechCloudRequest[] {
    return this.arrived.filter(one => one.service === service).map(({ request }) => request)
  }

  override reset() {
    super.reset()
    this.arrived = []
  }

  record(service: SpeechCloudService, request: SpeechCloudRequest) {
    this.arrived.push({ service, request })
    if (this.arrived.length > MOST_KEPT) this.arrived.shift()
  }
}
