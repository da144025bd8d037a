/*
 * Describes the speech settings as data: a row names the voice option it changes and the values
 * that can be chosen for it.
 */
import type { VoiceOption } from '../services/text-speech-store'

interface VoiceRow {
  title: string
  subtitle?: string
  key: VoiceOption
  /**
   * Values are strings, speeds included, so '1.0' and '1' would count as different choices.
   */
  options: { label: string; value: string }[]
}

/** The rows of the speech settings; the texts are keys below "textTranslate". */
export const voiceControllerData: VoiceRow[] = [
  {
    title: 'timbre',
    subtitle: 'timbreSubTitle',
    key: 'sex',
    options: [
      { label: 'timbreFemale', value: 'female' },
      { label: 'timbreMale', value: 'male' },
    ],
  },
  {
    title: 'timbreSpeed',
    key: 'speed',
    options: [
      { label: 'timbreSpeed1', value: '0.8' },
      { label: 'timbreSpeed2', value: '1.0' },
      { label: 'timbreSpeed3', value: '1.2' },
    ],
  },
  {
    title: 'englistAccent',
    key: 'preferEnglish',
    options: [
      { label: 'americanEnglish', value: 'American' },
      { label: 'britishEnglish', value: 'British' },
    ],
  },
]
