import { watch } from 'vue'
import type { SiFormConfig } from '@/shell/bridge/contract'

type AudioSource = SiFormConfig['audioSourceConfig']

/** Tells the recorder of every new choice; one that it refuses is taken back. */
export function followSource(
  current: () => AudioSource,
  choose: (source: AudioSource) => Promise<boolean>,
) {
  let accepted = { ...current() }
  watch(
    () => ({ ...current() }),
    async chosen => {
      const isAccepted = await choose(chosen).catch(error => {
        console.error('[si] The recorder does not know the source:', error)
        return false
      })
      if (isAccepted) accepted = chosen
      // Unless the user has already chosen something else.
      else if (isSame(current(), chosen)) Object.assign(current(), accepted)
    },
  )
}

const isSame = (a: AudioSource, b: AudioSource) =>
  a.system === b.system && a.mic === b.mic && a.micDevice === b.micDevice
