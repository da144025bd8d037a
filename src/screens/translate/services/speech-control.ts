import { computed, ref } from 'vue'
import type { useSpeech } from '../../foundation/speech-cloud'
import { useLangConfigStore } from './lang-config-store'

type Speech = Pick<
  ReturnType<typeof useSpeech>,
  'getAudioContext' | 'forceSafariAudioUnlock' | 'stopPlayTTS'
> & { readonly ttsSessionId: string; readonly isTTSProcessing: boolean }

/** What a button that reads a text aloud shows and does; many of them share one speech. */
export function useSpeechControl(speech: Speech, lang: () => string) {
  const catalogue = useLangConfigStore()

  /** The id of the last speech that was started here: other speeches are shown by their own buttons. */
  const ttsId = ref('')

  const status = computed(() => {
    if (!catalogue.langCodeMap.get(lang())?.supportTTS) return 'unsupport'
    const isOwn = ttsId.value !== '' && speech.ttsSessionId === ttsId.value
    return isOwn && speech.isTTSProcessing ? 'playing' : 'able'
  })

  /** Ends the speech that was started here, or starts one under the id that it is given. */
  async function toggle(start: (ttsId: string) => unknown) {
    const isPlaying = status.value === 'playing'
    try {
      const context = speech.getAudioContext()
      await context.resume()
      speech.forceSafariAudioUnlock(context)
      if (isPlaying) return speech.stopPlayTTS()
      ttsId.value = crypto.randomUUID()
      await start(ttsId.value)
    } catch (error) {
      console.error('The text cannot be spoken:', error)
    }
  }

  return { status, toggle }
}
