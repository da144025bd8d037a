// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, nextTick, ref } from 'vue'
import { type AudioPlayer, useAudioPlayer } from './audio-player'
import type { RecordDetail } from './detail-model'

/**
 * A finished record with sound; each test overrides just the fields it is about.
 */
const detail = (more: Partial<RecordDetail> = {}): RecordDetail => ({
  recordId: 'one',
  scene: 'simul',
  srcLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  sourceAudioUrl: 'https://localhost/one.wav',
  status: 'COMPLETE',
  ...more,
})

/** A recording of a minute that plays as soon as it is told to. */
class Sound extends EventTarget {
  /**
   * Collects every instance, because the player creates its own and the tests must reach it
   * through sound().
   */
  static all: Sound[] = []
  src = ''
  paused = true
  ended = false
  currentTime = 0
  duration = 60
  volume = 1
  error = { message: 'gone' }
  removeAttribute = () => {}
  load = () => {}
  constructor() {
    super()
    Sound.all.push(this)
  }
  tell(event: string) {
    this.dispatchEvent(new Event(event))
  }
  /**
   * The body runs synchronously up to its end, so 'playing' has been dispatched before the caller
   * goes on and the tests need not await it.
   */
  async play() {
    this.paused = false
    this.tell('playing')
  }
  pause() {
    // As with a real audio element, pausing twice gives one event.
    if (this.paused) return
    this.paused = true
    this.tell('pause')
  }
}

const record = ref(detail())
const visible = ref(true)
const onRefresh = vi.fn()
let scope: EffectScope
let player: AudioPlayer
const sound = () => Sound.all.at(-1)!

beforeEach(() => {
  // Fake timers and the stubbed Audio must be in place before the player is created, or it would
  // use the real ones.
  vi.useFakeTimers()
  vi.stubGlobal('Audio', Sound)
  Sound.all = []
  record.value = detail()
  visible.value = true
  onRefresh.mockClear()
  scope = effectScope()
  player = scope.run(() =>
    useAudioPlayer({ record: () => record.value, visible: () => visible.value, onRefresh }),
  )!
  sound().tell('loadedmetadata')
})
afterEach(() => {
  // Ends the player's watchers, which would otherwise react when the next test resets the shared
  // refs.
  scope.stop()
  vi.useRealTimers()
})

it('goes on over a refresh that changes nothing, and stops for another record', async () => {
  player.togglePlay()
  player.setVolume(0.8)
  sound().currentTime = 12
  // One position period, after which the player has read the 12 seconds.
  vi.advanceTimersByTime(500)
  // A new object with the same id, address and status. Had the player loaded again, the volume
  // would be back at 0.5.
  record.value = detail({ favor: true })
  await nextTick()
  expect(player.playerOptions).toMatchObject({ status: 'playing', currentTime: 12, volume: 0.8 })

  const former = sound()
  record.value = detail({ recordId: 'two', status: 'PROCESSING' })
  await nextTick()
  expect(former.paused).toBe(true)
  expect(player.playerOptions).toMatchObject({ status: 'loading', currentTime: 0, src: '' })
  // Two refresh periods of 3000 ms make two calls; the count stays at two once the drawer is
  // hidden.
  vi.advanceTimersByTime(6000)
  expect(onRefresh).toHaveBeenCalledTimes(2)

  visible.value = false
  await nextTick()
  vi.advanceTimersByTime(6000)
  expect(onRefresh).toHaveBeenCalledTimes(2)
})

it('returns to its beginning at the end, and when the drawer closes', async () => {
  player.seekTo(59)
  expect(player.playerOptions).toMatchObject({ status: 'playing', sliderTime: 59, duration: 60 })
  sound().ended = true
  // A browser also pauses the element before it reports the end.
  sound().pause()
  sound().tell('ended')
  expect(player.playerOptions).toMatchObject({ status: 'loaded', currentTime: 0, sliderTime: 0 })

  sound().ended = false
  player.seekTo(10)
  visible.value = false
  await nextTick()
  expect(sound().paused).toBe(true)
  expect(player.playerOptions).toMatchObject({ status: 'loaded', currentTime: 0 })
})

it('holds the slider while it is dragged, and nothing once the recording has failed', () => {
  player.togglePlay()
  player.drag(30)
  sound().currentTime = 5
  vi.advanceTimersByTime(500)
  expect(player.playerOptions.sliderTime).toBe(30)
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  sound().tell('error')
  // After the error the seek must not move the sound, which therefore stays at 5 seconds.
  player.seekTo(30)
  expect(player.playerOptions.status).toBe('error')
  expect(sound().currentTime).toBe(5)
  expect(logged).toHaveBeenCalledOnce()
})
