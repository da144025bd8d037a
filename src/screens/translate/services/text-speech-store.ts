import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { createQueue } from '@/common/queue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { fetchUserTransConfig, updateUserTransConfig } from '../../foundation/api/records'
import { followAccount, holdLogin } from '../../foundation/belongings'
import { showFailure, showRequestFailure } from '../../foundation/failure'
import { useSpeech, type Voice } from '../../foundation/speech-cloud'
import { useUserStore } from '../../foundation/user-store'
import { useLangConfigStore } from './lang-config-store'
import { ENGLISH, useLangSelectionStore } from './lang-selection-store'
import { reportTranslationEvent } from './report'
import { useTextContentStore } from './text-content-store'

const defaultOptions = { sex: 'female', speed: '1.0', preferEnglish: 'American' }

export type VoiceOptions = typeof defaultOptions
export type VoiceOption = keyof VoiceOptions

const optionKeys = Object.keys(defaultOptions) as VoiceOption[]
const isVoiceOption = (key: string): key is VoiceOption => key in defaultOptions

/** Older settings say "English" for a British voice. */
export const accentOf = ({ preferEnglish }: VoiceOptions) =>
  preferEnglish === 'English' ? 'British' : preferEnglish

/** Speaks the texts of the text translation in the voice that the user chose. */
export const useTextTranTTSStore = defineStore('text-tran-tts', () => {
  const user = useUserStore()
  const catalogue = useLangConfigStore()
  const languages = useLangSelectionStore()
  const content = useTextContentStore()

  const activeVoiceOptions = ref<VoiceOptions>({ ...defaultOptions })

  function voiceOf(lang: string): Voice {
    const options = activeVoiceOptions.value
    const { speed = 1, speakers = [] } = catalogue.langCodeMap.get(lang)?.ttsConfig ?? {}
    const speaker = speakers.find(
      ({ sex, accent }) =>
        sex === options.sex && (lang !== ENGLISH || accent === accentOf(options)),
    )
    return { voicename: speaker?.voiceName ?? '', speed: speed * Number(options.speed) }
  }

  const speech = useSpeech(voiceOf)

  function playTTS(text: string, lang: string, ttsId: string, eventId?: string) {
    return speech.playTTS(text, lang, ttsId, () => eventId && reportSpeech(eventId, lang))
  }

  function reportSpeech(eventId: string, lang: string) {
    const isSource = eventId === 'originaltext_broadcast'
    reportTranslationEvent(eventId, {
      [isSource ? 'original_language' : 'result_language']: lang,
      broadcast_gender: activeVoiceOptions.value.sex,
      broadcast_speed: `${voiceOf(lang).speed}`,
      broadcast_accent: accentOf(activeVoiceOptions.value),
    })
  }

  /** Loads and saves follow one another, so that none undoes what the one before has brought. */
  const inTurn = createQueue()
  /** What the user has chosen, until its save begins: a load brings only older ones. */
  const unsaved = new Set<VoiceOption>()

  const initVoiceOptions = () => inTurn(loadVoiceOptions)

  async function loadVoiceOptions() {
    if (!user.isLoggedIn) return
    const isSameLogin = holdLogin()
    try {
      const { code, desc, data } = await fetchUserTransConfig({ settingKeys: optionKeys })
      if (!isSameLogin()) return
      if (code !== SUCCESS) return showFailure(desc)
      for (const { key, value } of data ?? []) {
        if (isVoiceOption(key) && value && !unsaved.has(key)) activeVoiceOptions.value[key] = value
      }
    } catch (error) {
      showRequestFailure(error)
    }
  }

  async function changeActiveOptions(key: VoiceOption, value: string) {
    activeVoiceOptions.value[key] = value
    if (!user.isLoggedIn) return
    const isSameLogin = holdLogin()
    unsaved.add(key)
    await inTurn(async () => {
      if (!isSameLogin()) return
      unsaved.clear()
      try {
        const settings = optionKeys.map(option => ({
          key: option,
          value: activeVoiceOptions.value[option],
        }))
        const { code } = await updateUserTransConfig({ settings })
        if (code !== SUCCESS && isSameLogin()) showFailure()
      } catch (error) {
        showRequestFailure(error)
      }
    })
  }

  watch(() => [languages.srcLang, languages.targetLang], speech.stopPlayTTS)
  watch(
    () => content.srcText,
    text => text === '' && speech.stopPlayTTS(),
  )
  followAccount({
    clear: () => {
      activeVoiceOptions.value = { ...defaultOptions }
      unsaved.clear()
    },
    load: initVoiceOptions,
  })

  return { activeVoiceOptions, ...speech, playTTS, initVoiceOptions, changeActiveOptions }
})
