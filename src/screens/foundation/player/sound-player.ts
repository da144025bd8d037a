import { onScopeDispose, reactive } from 'vue'

export type PlayerStatus = '' | 'loading' | 'loaded' | 'playing' | 'paused' | 'error'

interface PlayerOptions {
  /** Milliseconds between two looks at the position while it plays. */
  period: number
  /** The position, in seconds, whenever the player finds or moves it. */
  onTime?: (time: number) => void
}

/** Plays one sound at a time while it streams in. What a seek or a stop means stays with each page. */
export function useSoundPlayer({ period, onTime }: PlayerOptions) {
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
    // A slider that is led beyond its end takes that for its user's hand.
    if (!isSeeking) playerOptions.sliderTime = Math.min(time, playerOptions.duration)
  }

  /** Takes another sound, or none. With the status "loading" nothing plays before the sound is known. */
  function load(src: string, status: PlayerStatus = src ? 'loading' : '') {
    release()
    isSeeking = false
    showTime(0)
    Object.assign(playerOptions, { src, status, duration: 0 })
    if (src) createAudio()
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
      if (playerOptions.status === 'loading') playerOptions.status = 'loaded'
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
      if (!audio || playerOptions.status !== 'playing') return
      if (!isSeeking) showTime(audio.currentTime)
      onTime?.(audio.currentTime)
    }, period)
  }

  async function play() {
    try {
      if (audio?.paused) await audio.play()
    } catch (error) {
      // Pausing at once, or another sound, ends the attempt.
      if ((error as Error).name !== 'AbortError') console.warn('No playback:', error)
    }
  }

  const pause = () => audio?.pause()

  function togglePlay() {
    if (playerOptions.status === 'playing') pause()
    else void play()
  }

  function drag(time: number) {
    isSeeking = true
    playerOptions.sliderTime = time
  }

  /**
   * Moves the position, also that from which a sound that still loads will play; playback neither starts
   * nor stops. Answers whether there was a sound to move in.
   */
  function moveTo(time: number) {
    isSeeking = false
    if (!audio || playerOptions.status === 'error') return false
    audio.currentTime = time
    showTime(time)
    onTime?.(time)
    return true
  }

  /** Pauses at the beginning. */
  function rewind() {
    stopTimer()
    if (audio) {
      audio.pause()
      audio.currentTime = 0
    }
    isSeeking = false
    showTime(0)
    if (['playing', 'paused'].includes(playerOptions.status)) playerOptions.status = 'loaded'
  }

  function setVolume(volume: number) {
    playerOptions.volume = Math.min(1, Math.max(0, volume))
    if (audio) audio.volume = playerOptions.volume
  }

  onScopeDispose(release)

  return {
    playerOptions,
    isInteractionDisabled,
    load,
    play,
    pause,
    togglePlay,
    drag,
    moveTo,
    rewind,
    setVolume,
  }
}

export type SoundPlayer = ReturnType<typeof useSoundPlayer>
