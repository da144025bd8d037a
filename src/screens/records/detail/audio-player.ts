/*
 * Ties a sound player to the record on show: a change of its id, address or status loads the sound
 * anew, and hiding the view rewinds it. While a visible record is still processing, its host is
 * asked for a refresh every three seconds.
 */
import { watch } from 'vue'
import { useSoundPlayer } from '../../foundation/player/sound-player'
import type { RecordDetail } from './detail-model'
import { refreshWhile } from './refresh-while'

const POSITION_PERIOD = 500
const REFRESH_PERIOD = 3000

interface PlayerHost {
  record: () => RecordDetail
  visible: () => boolean
  onRefresh: () => void
}

/** Plays a record's sound; asks for the record again until there is sound. */
export function useAudioPlayer({ record, visible, onRefresh }: PlayerHost) {
  const player = useSoundPlayer({ period: POSITION_PERIOD })

  function initOptions() {
    const { status, sourceAudioUrl = '' } = record()
    // Each load starts at half volume; a refresh that leaves the three watched values alone keeps
    // the user's setting.
    player.setVolume(0.5)
    if (status === 'PROCESSING') player.load('', 'loading')
    else player.load(sourceAudioUrl, 'loaded')
  }

  /** Whoever picks a place wants to hear it. */
  function seekTo(time: number) {
    if (player.moveTo(time)) void player.play()
  }

  watch(
    [() => record().recordId, () => record().sourceAudioUrl, () => record().status],
    initOptions,
    { immediate: true },
  )
  watch(visible, isVisible => isVisible || player.rewind())
  refreshWhile(() => visible() && record().status === 'PROCESSING', REFRESH_PERIOD, onRefresh)

  return { ...player, seekTo }
}

export type AudioPlayer = ReturnType<typeof useAudioPlayer>
