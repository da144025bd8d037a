import { onScopeDispose, reactive, watch } from 'vue'
import type { RecordDetail } from './detail-model'
import { refreshWhile } from './refresh-while'

const POSITION_PERIOD = 500
const REFRESH_PERIOD = 3000

type PlayerStatus = '' | 'loading' | 'loaded' | 'playing' | 'paused' | 'error'

interface PlayerHost {
  record: () => RecordDetail
  visible: () => boolean
  onRefresh: () => void
}

/** Plays a record's sound while it streams in; asks for the record again until there is sound. */
export function useAudioPlayer({ record, visible, onRefresh }: PlayerHost) {
  const playerOptions = reactive({
    src: '',
    status: '' as PlayerStatus,
    volume: 0.5,
    /** Seconds, like all times here. */
    currentTime: 0,
    duration: 0,
    /** Where the slider stands, which the user may be dragging. */
    sliderTime: 0,
  })
  let audio: HTMLAudioElement | undefined
  let isSeeking = false
  let positionTimer: ReturnType<typeof setInterval> | undefined

  const isInteractionDisabled = () => ['loading', 'error'].includes(playerOptions.status)

  function release() {
    stopTimer()
    if (!audio) return
    const former = audio
    audio = undefined
    former.pause()
    // Ends the transfer too.
    former.removeAttribute('src')
    former.load()
  }

  function showTime(time: number) {
    playerOptions.currentTime = time
    if (!isSeeking) playerOptions.sliderTime = time
  }

  function initOptions() {
    const { status, sourceAudioUrl = '' } = record()
    const isProcessing = status === 'PROCESSING'
    release()
    isSeeking = false
    showTime(0)
    Object.assign(playerOptions, {
      src: isProcessing ? '' : sourceAudioUrl,
      status: isProcessing ? 'loading' : 'loaded',
      volume: 0.5,
      duration: 0,
    })
    if (playerOptions.src) createAudio()
  }

  function createAudio() {
    const own = new Audio()
    audio = own
    own.preload = 'metadata'
    own.volume = playerOptions.volume
    const on = (event: string, act: () => void) =>
      own.addEventListener(event, () => audio === own && act())
    on('loadedmetadata', () => {
      playerOptions.duration = Number.isFinite(own.duration) ? own.duration : 0
    })
    on('playing', () => {
      playerOptions.status = 'playing'
      startTimer()
    })
    on('pause', () => {
      stopTimer()
      if (playerOptions.status === 'playing' && !own.ended) playerOptions.status = 'paused'
    })
    on('ended', () => {
      stopTimer()
      playerOptions.status = 'loaded'
      own.currentTime = 0
      showTime(0)
    })
    on('seeked', () => showTime(own.currentTime))
    on('error', () => {
      stopTimer()
      playerOptions.status = 'error'
      // The query holds the signature that opens the recording.
      const address = playerOptions.src.split('?', 1)[0]
      console.error(['音频加载失败 ', own.error?.message, address].join(', '))
    })
    own.src = playerOptions.src
  }

  const stopTimer = () => clearInterval(positionTimer)

  function startTimer() {
    stopTimer()
    positionTimer = setInterval(() => {
      if (audio && playerOptions.status === 'playing' && !isSeeking) showTime(audio.currentTime)
    }, POSITION_PERIOD)
  }

  async function play() {
    try {
      if (audio?.paused) await audio.play()
    } catch (error) {
      // Pausing at once, or another record, ends the attempt.
      if ((error as Error).name !== 'AbortError') console.warn('No playback:', error)
    }
  }

  function togglePlay() {
    if (playerOptions.status === 'playing') audio?.pause()
    else void play()
  }

  function drag(time: number) {
    isSeeking = true
    playerOptions.sliderTime = time
  }

  function seekTo(time: number) {
    isSeeking = false
    if (!audio || isInteractionDisabled()) return
    audio.currentTime = time
    showTime(time)
    void play()
  }

  function setVolume(volume: number) {
    playerOptions.volume = Math.min(1, Math.max(0, volume))
    if (audio) audio.volume = playerOptions.volume
  }

  function stopAudio() {
    stopTimer()
    if (audio) {
      audio.pause()
      audio.currentTime = 0
    }
    isSeeking = false
    showTime(0)
    if (['playing', 'paused'].includes(playerOptions.status)) playerOptions.status = 'loaded'
  }

  watch(
    [() => record().recordId, () => record().sourceAudioUrl, () => record().status],
    initOptions,
    { immediate: true },
  )
  watch(visible, isVisible => isVisible || stopAudio())
  refreshWhile(() => visible() && record().status === 'PROCESSING', REFRESH_PERIOD, onRefresh)
  onScopeDispose(release)

  return { playerOptions, isInteractionDisabled, togglePlay, drag, seekTo, setVolume, stopAudio }
}

export type AudioPlayer = ReturnType<typeof useAudioPlayer>
