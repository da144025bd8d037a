/*
 * Keeps the interpretation form and the subtitle style in local storage, each under its own key.
 * The loaders parse the stored JSON and combine it with the defaults; storeSettings then watches
 * both objects deeply and writes one back whenever something inside it changes.
 */
import { watch } from 'vue'
import { isRecord } from '@/common/is-record'
import { withDefaults } from '@/common/with-defaults'
import type { SiFormConfig, SiSubtitleConfig } from '@/shell/bridge/contract'
import { isMac } from '../foundation/locales'
import { store } from '../foundation/storage'
import { DEFAULT_SUBTITLE } from './style/subtitle-style'

const FORM_STORAGE_KEY = 'si_form_config'
const SUBTITLE_STORAGE_KEY = 'si_subtitle_config'

const buildDefaultForm = (): SiFormConfig => ({
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  audioSourceConfig: { system: !isMac(), mic: true, micDevice: '' },
})

/**
 * A missing key, broken JSON and a value that isRecord refuses end alike in an empty object, so
 * the loaders get defaults instead of an exception.
 */
function read(key: string) {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '{}')
    return isRecord(stored) ? stored : {}
  } catch {
    return {}
  }
}

/** The microphone is chosen anew at every start, from those that are there. */
export function loadForm(): SiFormConfig {
  const defaults = buildDefaultForm()
  const { audioSourceConfig, ...stored } = read(FORM_STORAGE_KEY)
  // Without a usable audio part the stored languages are dropped too.
  if (!isRecord(audioSourceConfig)) return defaults
  const sources = withDefaults(defaults.audioSourceConfig, audioSourceConfig)
  return { ...withDefaults(defaults, stored), audioSourceConfig: { ...sources, micDevice: '' } }
}

export const loadSubtitle = (): SiSubtitleConfig =>
  withDefaults(DEFAULT_SUBTITLE, read(SUBTITLE_STORAGE_KEY))

/** Keeps both as they change. */
export function storeSettings(form: SiFormConfig, subtitle: SiSubtitleConfig) {
  const keep = (key: string, settings: object) =>
    watch(settings, () => store(key, JSON.stringify(settings)), { deep: true })
  keep(FORM_STORAGE_KEY, form)
  keep(SUBTITLE_STORAGE_KEY, subtitle)
}
