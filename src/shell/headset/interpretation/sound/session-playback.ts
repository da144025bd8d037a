/**
 * Plays the translated speech of a session on the earbuds: what one side says is heard by the other.
 */
import type { AiSimulListening, AiSimulSide, HeadsetPlayerOptions } from '../../../bridge/contract'
import { LEASE_OWNER } from '../engine'
import { SIDES } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { TtsPlaybackRouter } from './tts-playback-router'

/** The earbuds call the user's side near and the other party's side far. */
const audioTypes = { local: 'farEnd', remote: 'nearEnd' } as const

/** The route whose speech plays on one of the earbuds' players. */
export const sideOfPlayer = (audioType: string) =>
  SIDES.find(side => audioTypes[side] === audioType)

const receivesTranslation = (mode: AiSimulListening['self']) => mode !== 'original'
const receivesOriginal = (mode: AiSimulListening['self']) => mode !== 'translated'

/** Whether a route's translation has a listener. */
export const isHeard = (side: AiSimulSide, { self, peer }: AiSimulListening) =>
  receivesTranslation(side === 'local' ? peer : self)

interface Player {
  readonly router: TtsPlaybackRouter
  isStarted: boolean
  stopping?: Promise<void>
  /** Utterances that were played to their end since the start. */
  finished: number
  readonly waiters: Set<() => void>
  /** The turn of the transcript that is being spoken. */
  turnId?: string
}

export class SessionPlayback {
  readonly #players: Record<AiSimulSide, Player>

  constructor(private readonly session: Session) {
    this.#players = { local: this.#createPlayer('local'), remote: this.#createPlayer('remote') }
  }

  /** Lets the sides hear what they have chosen of the original and of the translated sound. */
  async applyListening({ self, peer }: AiSimulListening) {
    const { headset } = this.session
    await headset.setOriginalSoundEnabled(true, LEASE_OWNER)
    await headset.setTranslatedSoundEnabled(true, LEASE_OWNER)
    const switches = {
      selfOriginalEnabled: receivesOriginal(peer),
      peerOriginalEnabled: receivesOriginal(self),
    }
    await headset.setOriginalSideSoundState(switches, LEASE_OWNER)
  }

  get startedSides() {
    return SIDES.filter(side => this.#players[side].isStarted)
  }

  isStarted = (side: AiSimulSide) => this.#players[side].isStarted

  async startRequired(listening: AiSimulListening) {
    for (const side of SIDES) if (isHeard(side, listening)) await this.start(side)
  }

  async start(side: AiSimulSide) {
    const player = this.#players[side]
    await player.stopping?.catch(() => {})
    if (!player.isStarted) {
      player.finished = 0
      await this.session.headset.startPlayer(this.#optionsOf(side), LEASE_OWNER)
      player.isStarted = true
    }
    player.router.setEnabled(true)
  }

  /** With `reset` the speech that comes next is played from its first word. */
  stop(side: AiSimulSide, reset: boolean): Promise<void> {
    const player = this.#players[side]
    if (!player.isStarted) return Promise.resolve()
    player.router.setEnabled(false)
    if (reset) player.router.clear()
    player.stopping ??= this.#stopPlayer(side).finally(() => {
      player.stopping = undefined
    })
    return player.stopping
  }

  /** Stops every player; fails with the first failure once all have settled. */
  async stopAll() {
    const stops = await Promise.allSettled(this.startedSides.map(side => this.stop(side, true)))
    const failed = stops.find(stop => stop.status === 'rejected')
    if (failed) throw failed.reason
  }

  /** The earbuds have ended the players by themselves. */
  forgetPlayers() {
    for (const side of SIDES) {
      this.#players[side].router.setEnabled(false)
      this.#forget(side)
    }
  }

  /** Takes a piece of a route's translated speech. */
  take(side: AiSimulSide, payload: Uint8Array, last: boolean) {
    const { engine, speechGateOpen } = this.session
    if (!speechGateOpen) return
    const player = this.#players[side]
    if (payload.length > 0 && player.turnId === undefined) {
      player.turnId = engine.transcripts.latestSpeechTurnId(side)
      if (player.turnId) this.#tell(side, player.turnId, true)
    }
    player.router.enqueue(payload, last)
  }

  /** Feeds speech of our own to a route's player, whoever else waits. */
  speak(side: AiSimulSide, packets: readonly Uint8Array[]) {
    const { router } = this.#players[side]
    for (const [place, packet] of packets.entries())
      router.enqueue(packet, place === packets.length - 1)
    return router.drain()
  }

  /** A translation has come: what follows can be understood, and a newer turn ends the older one. */
  meetTranslation(side: AiSimulSide) {
    const { turnId, router } = this.#players[side]
    if (turnId && this.session.engine.transcripts.latestSpeechTurnId(side) !== turnId)
      this.endTurn(side)
    router.markTranslationBoundary()
  }

  endTurn(side: AiSimulSide) {
    const player = this.#players[side]
    const { turnId } = player
    player.turnId = undefined
    if (turnId) this.#tell(side, turnId, false)
  }

  /** Forgets all speech that has not been played. */
  clear() {
    for (const { router } of Object.values(this.#players)) router.clear()
    this.endTurn('local')
    this.endTurn('remote')
  }

  /** The earbuds have played an utterance to its end. */
  meetFinished(side: AiSimulSide) {
    const player = this.#players[side]
    player.finished += 1
    for (const check of player.waiters) check()
    this.endTurn(side)
  }

  finishedCount = (side: AiSimulSide) => this.#players[side].finished

  /**
   * Settles when the player has ended so many utterances since its start, or is stopped; fails when time
   * is over.
   */
  waitForFinished(side: AiSimulSide, target: number, limit: number) {
    const player = this.#players[side]
    return new Promise<void>((resolve, reject) => {
      const isOver = () => player.finished >= target || !player.isStarted
      if (isOver()) return resolve()
      const end = (settle: () => void) => {
        clearTimeout(timer)
        player.waiters.delete(check)
        settle()
      }
      const check = () => {
        if (isOver()) end(resolve)
      }
      const fail = () => end(() => reject(new Error('Headset player completion timed out')))
      const timer = setTimeout(fail, limit)
      player.waiters.add(check)
    })
  }

  async #stopPlayer(side: AiSimulSide) {
    await this.session.headset.stopPlayer(this.#optionsOf(side), LEASE_OWNER)
    this.#forget(side)
  }

  #forget(side: AiSimulSide) {
    const player = this.#players[side]
    player.isStarted = false
    for (const check of player.waiters) check()
  }

  #optionsOf(side: AiSimulSide): HeadsetPlayerOptions {
    return { sessionId: this.session.recorderSessionId, audioType: audioTypes[side] }
  }

  #tell(side: AiSimulSide, turnId: string, playing: boolean) {
    this.session.engine.emit({ type: 'playback', side, turnId, playing })
  }

  #createPlayer(side: AiSimulSide): Player {
    const { session } = this
    const { engine, headset } = session
    const router = new TtsPlaybackRouter({
      feed: (data, isLastFrame) =>
        headset.feedPlayer({ ...this.#optionsOf(side), data, isLastFrame }, LEASE_OWNER),
      onError(failure) {
        if (!session.isCurrent) return
        const error = { ...normalizeError(failure, true), side }
        session.log('ttsPlaybackError', { side, code: error.code })
        engine.emit({ type: 'error', error })
      },
      onQuality(droppedFrames, queueMs) {
        if (!session.isCurrent) return
        session.log('ttsQueueDrop', { side, droppedFrames, queueMs })
        engine.emit({ type: 'quality', side, droppedFrames, queueMs })
      },
    })
    return { router, isStarted: false, finished: 0, waiters: new Set() }
  }
}
