/** Brings what the earbuds pick up to the route that translates it. */
import type {
  AiSimulSide,
  HeadsetCompressionRatio,
  HeadsetDataFrame,
} from '../../../bridge/contract'
import type { Session } from '../session'
import { OpusPacketizer } from './opus-packetizer'

/** 40 bytes for each 20 ms, as the service takes them. */
export const COMPRESSION_RATIO: HeadsetCompressionRatio = '16:1'

/**
 * The reverse of playback: the side that speaks into `nearEnd` is local, while its translation
 * plays on `farEnd`. An unknown audio type finds no side and its frame is ignored.
 */
const sides: Partial<Record<string, AiSimulSide>> = { nearEnd: 'local', farEnd: 'remote' }

export class SessionUplink {
  readonly #packetizers = { local: new OpusPacketizer(), remote: new OpusPacketizer() }
  /**
   * Not emptied by `reset()`, so the first frame of each audio type is logged once in the life of
   * this object, not again after a pause.
   */
  readonly #reportedAudioTypes = new Set<string>()

  constructor(private readonly session: Session) {}

  take(frame: HeadsetDataFrame) {
    const { mediaGateOpen, recorderSessionId, clients } = this.session
    const side = sides[frame.audioType]
    // Frames that carry an earlier recorder's id are passed over, since their sequence numbers
    // would tear the packets of the present one.
    const isWanted = mediaGateOpen && frame.sessionId === recorderSessionId
    if (!isWanted || frame.compressionRatio !== COMPRESSION_RATIO || !side) return
    this.#reportFirst(side, frame)

    // Each side has its own packetizer because sequence numbers are followed per stream. One frame
    // of data may complete no packet, one or several.
    const result = this.#packetizers[side].push(frame.data, frame.sequence)
    const client = clients[side]
    let droppedFrames = 0
    for (const packet of result.packets)
      droppedFrames += client?.sendAudio(packet).droppedFrames ?? 0
    const { sequenceGaps, invalidBytes } = result
    // Quality is reported only when something was lost or refused, not for every frame.
    if (sequenceGaps === 0 && invalidBytes === 0 && droppedFrames === 0) return
    const queueMs = client?.getQueueMs() ?? 0
    const details = { side, sequenceGaps, invalidBytes, droppedFrames, queueMs }
    this.session.log('uplinkQuality', details)
    this.session.engine.emit({ type: 'quality', side, droppedFrames, queueMs })
  }

  /** What comes next begins a new packet. */
  reset() {
    // The last sequence numbers are forgotten too, so the jump over a pause isn't counted as a
    // gap.
    this.#packetizers.local.reset()
    this.#packetizers.remote.reset()
  }

  #reportFirst(side: AiSimulSide, frame: HeadsetDataFrame) {
    const { audioType, compressionRatio, sequence, data, timestampMilliseconds } = frame
    if (this.#reportedAudioTypes.has(audioType)) return
    this.#reportedAudioTypes.add(audioType)
    this.session.log('headsetAudioFirstFrame', {
      side,
      audioType,
      compressionRatio,
      sequence,
      bytes: data.length,
      deliveryDelayMs: Math.max(0, Date.now() - timestampMilliseconds),
    })
  }
}
