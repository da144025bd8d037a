/** Plays what the earbuds are fed, each kind of sound on its own stream, for as long as it lasts. */
import { PACKET_BYTES, PACKET_MILLISECONDS } from '../opus.mjs'
import { steering } from './settings'

export interface Stream {
  sessionId: string
  audioType: string
}

interface Player extends Stream {
  /**
   * On the clock of `performance.now()`: when everything fed so far will have been played.
   */
  endsAt: number
  /** Told at the end of each utterance. */
  timers: Set<NodeJS.Timeout>
}

/**
 * Nothing is audible; only the time that the sound would take is kept. There is at most one player
 * for each `audioType`.
 */
export class Players {
  private readonly playing = new Map<string, Player>()

  constructor(private readonly onFinished: (stream: Stream) => void) {}

  start({ sessionId, audioType }: Stream) {
    this.stop({ sessionId, audioType })
    this.playing.set(audioType, { sessionId, audioType, endsAt: 0, timers: new Set() })
  }

  feed({
    sessionId,
    audioType,
    data,
    isLastFrame,
  }: Stream & { data: Uint8Array; isLastFrame?: boolean }) {
    const player = this.playing.get(audioType)
    // Also throws if no player was started at all.
    if (player?.sessionId !== sessionId) throw new Error(`No player of ${audioType} is started`)
    if (data.length % PACKET_BYTES !== 0) throw new Error('The sound is no row of whole packets')
    steering.note(`played.${audioType}`, data)
    const duration = (data.length / PACKET_BYTES) * PACKET_MILLISECONDS
    const now = performance.now()
    // Sound queues behind what is still playing: 10 packets of 20 ms fed at 1000 end at 1200, and
    // 10 more fed at 1050 end at 1400. After a gap, counting starts from now.
    player.endsAt = Math.max(now, player.endsAt) + duration
    if (!isLastFrame) return
    const timer = setTimeout(() => {
      player.timers.delete(timer)
      this.onFinished({ sessionId, audioType })
    }, player.endsAt - now)
    player.timers.add(timer)
  }

  /**
   * Goes by `audioType` alone, whatever the session. Cancelled utterances are never reported as
   * finished.
   */
  stop({ audioType }: Stream) {
    for (const timer of this.playing.get(audioType)?.timers ?? []) clearTimeout(timer)
    this.playing.delete(audioType)
  }

  stopAll() {
    for (const player of [...this.playing.values()]) this.stop(player)
  }
}
