import { useSpeech } from '../../foundation/speech-cloud'
import { useLangConfigStore } from '../../translate'

const ENGLISH = 'en-US'

/** Speaks the texts of records, in the voice that the catalogue gives each language first. */
export function createRecordSpeech() {
  const catalogue = useLangConfigStore()
  return useSpeech(lang => {
    const { speed = 1, speakers = [] } = catalogue.langCodeMap.get(lang)?.ttsConfig ?? {}
    const speaker = speakers.find(
      ({ sex, accent }) => sex === 'female' && (lang !== ENGLISH || accent === 'American'),
    )
    return { speed, voicename: speaker?.voiceName ?? '' }
  })
}
