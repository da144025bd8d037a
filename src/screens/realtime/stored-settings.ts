import { watch } from 'vue'
import type { SiFormConfig, SiSubtitleConfig } from '@/shell/bridge/contract'
import { isMac } from '../foundation/locales'
import { DEFAULT_SUBTITLE } from './style/subtitle-style'

const FORM_STORAGE_KEY = 'si_form_config'
const SUBTITLE_STORAGE_KEY = 'si_subtitle_config'

const buildDefaultForm = (): SiFormConfig => ({
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  audioSourceConfig: { system: !isMac(), mic: true, micDevice: '' },
})

function read<Settings extends object>(key: string): Partial<Settings> {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '{}') ?? {}
  } catch {
    return {}
  }
}

/** The microphone is chosen anew at every start, from those that are there. */
export function loadForm(): SiFormConfig {
  const stored = read<SiFormConfig>(FORM_STORAGE_KEY)
  if (!stored.audioSourceConfig) return buildDefaultForm()
  const audioSourceConfig = { ...stored.audioSourceConfig, micDevice: '' }
  return { ...buildDefaultForm(), ...stored, audioSourceConfig }
}

export const loadSubtitle = (): SiSubtitleConfig => ({
  ...DEFAULT_SUBTITLE,
  ...read<SiSubtitleConfig>(SUBTITLE_STORAGE_KEY),
})

/** Keeps both as they change. */
export function storeSettings(form: SiFormConfig, subtitle: SiSubtitleConfig) {
  const keep = (key: string, settings: object) =>
    watch(
      settings,
      () => {
        try {
          localStorage.setItem(key, JSON.stringify(settings))
        } catch (error) {
          console.warn('[si] Settings are not kept:', error)
        }
      },
      { deep: true },
    )
  keep(FORM_STORAGE_KEY, form)
  keep(SUBTITLE_STORAGE_KEY, subtitle)
}
