import { getCurrentScope, onScopeDispose, ref } from 'vue'
import { type LengthPrefixedFrame, readReply, SUCCESS } from '@/common/speech-cloud-frame'
import { isOffline, showFailure } from '../failure'
import { PcmPlayer, toFloatSamples } from '../pcm-player'
import type { Stamp } from './envelope'
import { TextService } from './text-service'

const SAMPLE_RATE = 16_000
/** Four seconds: enough to go on while the next ones arrive. */
const CHUNK_SAMPLES = 64_000
const KEEP_ALIVE_PERIOD = 30_000

export interface Voice {
  /** Empty: the service chooses. */
  voicename: string
  speed: number
}

/**
 * Speaks texts through the speech cloud, one at a time. A control shows itself as playing while
 * `ttsSessionId` is its own id and `isTTSProcessing` holds.
 */
export function useSpeech(voiceOf: (lang: string) => Voice) {
  const ttsSessionId = ref('')
  const isTTSProcessing = ref(false)
  const isTTSPlaying = ref(false)

  let pending: Float32Array<ArrayBuffer>[] = []
  let pendingSamples = 0
  let hasBegun = false
  let keepAliveTimer: ReturnType<typeof setInterval> | undefined

  const player = new PcmPlayer({ sampleRate: SAMPLE_RATE, onIdle: becomeIdle })
  const socket = new TextService({
    service: 'tts',
    onFrame: receive,
    onUnreachable: fail,
    // Without the rest of its frames the speech would end in mid-sentence.
    onInterrupted: fail,
    onSilence: fail,
  })

  function becomeIdle() {
    isTTSPlaying.value = false
    isTTSProcessing.value = false
  }

  async function playTTS(text: string, lang: string, ttsId: string, onSent?: () => void) {
    stopPlayTTS()
    clearInterval(keepAliveTimer)
    if (!text.trim()) return
    if (isOffline()) return
    isTTSProcessing.value = true
    hasBegun = false
    ttsSessionId.value = ttsId

    const voice = voiceOf(lang)
    const createParam = ({ timestamp, token }: Stamp) => ({
      savetransrecord: false,
      extparam: {},
      lang,
      rescodec: { bit: 16, channels: 1, format: 'raw', framesize: 106, rate: SAMPLE_RATE },
      speed: voice.speed,
      voicename: voice.voicename,
      timestamp,
      token,
    })
    await socket.ask({ cid: ttsId, text, createParam, onSent })
  }

  function receive({ header, payload }: LengthPrefixedFrame) {
    const { cid, t, c, d, l } = readReply(header)
    if (!cid || cid !== socket.question?.cid) return
    if (t !== 'tts' || d !== 'success') {
      if (!c || c === SUCCESS) return
      // Asked again, the service would speak the text from its beginning.
      if (hasBegun) fail()
      else void socket.handleRefusal(fail)
      return
    }
    hasBegun = true
    const samples = toFloatSamples(payload)
    pending.push(samples)
    pendingSamples += samples.length
    if (l) socket.forgetRequest()
    else socket.awaitReply()
    if (l || pendingSamples >= CHUNK_SAMPLES) playPending()
  }

  function playPending() {
    if (!navigator.onLine) return fail()
    const chunk = new Float32Array(pendingSamples)
    let offset = 0
    for (const samples of pending) {
      chunk.set(samples, offset)
      offset += samples.length
    }
    dropPending()
    player.play(chunk)
    isTTSPlaying.value = player.isPlaying
    isTTSProcessing.value = player.isPlaying
    keepSafariAwake()
  }

  function dropPending() {
    pending = []
    pendingSamples = 0
  }

  /** What is queued already still sounds to its end. */
  function fail() {
    if (!player.isPlaying) stopPlayTTS()
    socket.forgetRequest()
    dropPending()
    showFailure()
  }

  function stopPlayTTS() {
    socket.forgetRequest()
    player.stop()
    dropPending()
    ttsSessionId.value = ''
    becomeIdle()
  }

  function closeTTSWS() {
    clearInterval(keepAliveTimer)
    stopPlayTTS()
    socket.close()
  }

  /** Safari lets go of an output that has been quiet for long; the shell's pages never need this. */
  function keepSafariAwake() {
    clearInterval(keepAliveTimer)
    const { userAgent } = navigator
    if (!userAgent.includes('Safari') || /Chrome|Edg/.test(userAgent)) return
    keepAliveTimer = setInterval(
      () => forceSafariAudioUnlock(player.getContext()),
      KEEP_ALIVE_PERIOD,
    )
  }

  if (getCurrentScope()) onScopeDispose(closeTTSWS)

  return {
    ttsSessionId,
    isTTSProcessing,
    isTTSPlaying,
    playTTS,
    stopPlayTTS,
    /** Connects ahead of the first speech. */
    initTTSWS: () => socket.prepare(),
    closeTTSWS,
    getAudioContext: () => player.getContext(),
    forceSafariAudioUnlock,
  }
}

/** Plays one silent sample, which keeps an output open that a click has unlocked. */
export function forceSafariAudioUnlock(context: AudioContext) {
  try {
    const source = context.createBufferSource()
    source.buffer = context.createBuffer(1, 1, context.sampleRate)
    source.connect(context.destination)
    source.onended = () => source.disconnect()
    source.start(0)
  } catch (error) {
    console.warn('The audio output stays locked:', error)
  }
}
