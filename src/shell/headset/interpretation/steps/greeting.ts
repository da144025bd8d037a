/** A session introduces itself to the other party. Until that has been heard, no translation is spoken. */
import { batchOpusFramesForHeadset, GreetingTtsClient } from '../route/greeting-tts-client'
import { getGreetingTtsEndpoint } from '../route/protocol'
import type { Session } from '../session'
import { normalizeError } from '../session-error'
import { isHeard } from '../sound/session-playback'

/**
 * Bounds the wait for the player's end, so that a missing report doesn't keep translated speech
 * back for good.
 */
const PLAYBACK_LIMIT_MS = 10_000

/** Opens the gate for translated speech when the greeting has ended in any way. */
export function startGreeting(session: Session) {
  // Closed even when there is nothing to greet with; play then settles at once and the gate opens
  // again.
  session.speechGateOpen = false
  const greeting = new Greeting(session)
  session.greeting = greeting
  void greeting.play().then(() => {
    // After a language switch an older greeting may still be ending. It must neither remove the
    // newer one nor open the gate in its place.
    if (session.greeting !== greeting) return
    session.greeting = undefined
    if (session.isRunning) session.speechGateOpen = true
  })
}

class Greeting {
  readonly #client: GreetingTtsClient
  #isCancelled = false
  /** Ends every wait of this greeting, and of no other. */
  #cancelWait: () => void = () => {}
  /**
   * Has to stay below #cancelWait: the promise sets that field while it is being made, and an
   * initializer that ran later would put the empty function back.
   */
  readonly #cancelled = new Promise<void>(resolve => {
    this.#cancelWait = resolve
  })

  constructor(private readonly session: Session) {
    const { openSocket, createOpusEncoder } = session.engine.options
    this.#client = new GreetingTtsClient(openSocket, createOpusEncoder)
  }

  /**
   * The flag goes first, so that a synthesis that fails because of the closing is not reported as
   * an error.
   */
  cancel() {
    this.#isCancelled = true
    this.#client.close()
    this.#cancelWait()
  }

  async play() {
    const { session } = this
    const { options, playback } = session
    const { enabled, text = '', localText = '' } = options.greeting
    const words = { text: text.trim(), localText: localText.trim() }
    // Texts of blanks only are empty after the trim and count as no greeting.
    if (!enabled || !(words.text || words.localText)) return
    // Reserved before the synthesis, so the greeting keeps its place ahead of transcripts that
    // arrive meanwhile.
    const order = session.engine.transcripts.reserveOrder()
    // With only a local text there is nothing to speak: it is shown, and neither player nor
    // service is needed.
    if (!words.text) return this.#show(words, order)

    // Remembers whether this greeting starts the player; one that was already on is left alone at
    // the end.
    const needsPlayer = !playback.isStarted('local')
    try {
      if (needsPlayer) await playback.start('local')
      if (!this.#isWanted) return
      const frames = await this.#client.synthesize({
        endpoint: getGreetingTtsEndpoint(),
        protocol: session.protocol,
        login: options.login,
        text: words.text,
        lang: options.sourceLang,
        ...options.voice.sourceLanguage,
      })
      if (!this.#isWanted) return
      // Shown only once the sound is there, so a failed synthesis leaves no greeting in the
      // transcript.
      this.#show(words, order)
      await this.#speak(frames)
    } catch (failure) {
      if (this.#isWanted) this.#report(failure)
    } finally {
      // The player goes off again unless the listening setting needs it or a newer greeting has
      // taken over. A failure to stop it is swallowed, so that play still settles and the gate can
      // open.
      const isNeeded = isHeard('local', session.options.listening)
      if (needsPlayer && !isNeeded && session.greeting === this)
        await playback.stop('local', true).catch(() => {})
    }
  }

  get #isWanted() {
    return !this.#isCancelled && this.session.isRunning
  }

  #show({ text, localText }: { text: string; localText: string }, order: number) {
    const { engine, routes } = this.session
    const { transcripts, publisher } = engine
    const { sourceLang, targetLang } = routes.local
    transcripts.append(
      {
        kind: 'greeting',
        side: 'local',
        sourceLang,
        targetLang,
        sourceText: localText,
        translatedText: text,
        sourceFinal: true,
        translatedFinal: true,
        beginMs: 0,
        endMs: 0,
      },
      order,
    )
    publisher.publish(true)
  }

  async #speak(frames: Uint8Array[]) {
    const { playback } = this.session
    // Counted before speaking, so that a quick finish isn't missed: after 2 finishes it waits for
    // the third.
    const played = playback.finishedCount('local') + 1
    const play = async () => {
      await playback.speak('local', batchOpusFramesForHeadset(frames))
      if (this.#isWanted) await playback.waitForFinished('local', played, PLAYBACK_LIMIT_MS)
    }
    // Cancelling ends the wait at once, though the sending may still be under way; play then finds
    // itself unwanted and doesn't wait for the player.
    await Promise.race([play(), this.#cancelled])
  }

  #report(failure: unknown) {
    const { message } = normalizeError(failure)
    const details = {
      code: 'greetingFailed',
      errorMessage: message,
      sid: this.#client.getSessionId(),
    }
    this.session.log('greetingFailed', details)
    // Told as recoverable: the session goes on without its greeting.
    this.session.engine.emit({
      type: 'error',
      error: { code: 'greetingFailed', message, recoverable: true },
    })
  }
}
