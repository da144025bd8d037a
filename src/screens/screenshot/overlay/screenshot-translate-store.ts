import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { ScreenshotConfig, TextChoice } from '@/shell/bridge/contract'
import { desktopBridge } from '../../foundation/bridge'
import { AUTO_LANG_CODE, CHINESE_CODE, type Pair } from './languages'

/** What a screenshot translation remembers for the next one. */
export const useScreenshotTranslateStore = defineStore('screenshot-translate', () => {
  const sourceLang = ref(AUTO_LANG_CODE)
  const targetLang = ref(CHINESE_CODE)
  const copyFormat = ref<TextChoice>('translated')
  /** The settings as they were read, unknown fields included. */
  const config = shallowRef<ScreenshotConfig>()

  async function load() {
    try {
      const stored = await desktopBridge?.screenshot.getConfig()
      if (!stored) return
      config.value = stored
      sourceLang.value = stored.sourceLang ?? AUTO_LANG_CODE
      targetLang.value = stored.targetLang ?? CHINESE_CODE
      copyFormat.value = stored.copyFormat ?? 'translated'
    } catch (error) {
      console.error('[screenshot-translate] load config failed:', error)
    }
  }

  /** The file is replaced as a whole, so nothing is saved over settings that could not be read. */
  async function save() {
    if (!config.value) return
    const choices = {
      sourceLang: sourceLang.value,
      targetLang: targetLang.value,
      copyFormat: copyFormat.value,
    }
    try {
      await desktopBridge?.screenshot.saveConfig({ ...config.value, ...choices })
    } catch (error) {
      console.error('[screenshot-translate] save config failed:', error)
    }
  }

  function setLang(pair: Pair) {
    sourceLang.value = pair.sourceLang
    targetLang.value = pair.targetLang
    void save()
  }

  function setCopyFormat(format: TextChoice) {
    copyFormat.value = format
    void save()
  }

  return { sourceLang, targetLang, copyFormat, config, load, save, setLang, setCopyFormat }
})
