import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { fetchUserTransConfig, updateUserTransConfig } from '../../foundation/api/records'
import { holdLogin } from '../../foundation/belongings'
import { useUserStore } from '../../foundation/user-store'

const SETTING_KEY = 'transStylePromptWebText'

/** How translations are to read, in the user's words. The service keeps the words, not the switch. */
export const useTranslationStyleStore = defineStore('text-tran-translation-style', () => {
  const user = useUserStore()

  const styleDescription = ref('')
  const enabled = ref(false)
  const styleInstruction = computed(() => (enabled.value ? styleDescription.value : ''))

  /** Counts what the user has saved: a load that began before is out of date. */
  let saves = 0

  /** Switches the style off at once, whatever becomes of the load. */
  async function loadTranslationStyle() {
    if (!user.userInfo) return
    enabled.value = false
    const isSameLogin = holdLogin()
    const ownSaves = saves
    try {
      const { code, data } = await fetchUserTransConfig({ settingKeys: [SETTING_KEY] })
      if (!isSameLogin() || ownSaves !== saves) return
      if (code !== SUCCESS || !Array.isArray(data) || data.length === 0) return
      styleDescription.value = data.find(({ key }) => key === SETTING_KEY)?.value ?? ''
    } catch (error) {
      console.warn('The translation style is not available:', error)
    }
  }

  /** Answers whether the service has taken the description. */
  async function saveTranslationStyle(description: string) {
    const isSameLogin = holdLogin()
    const { code } = await updateUserTransConfig({
      settings: [{ key: SETTING_KEY, value: description }],
    })
    if (code !== SUCCESS || !isSameLogin()) return false
    saves += 1
    styleDescription.value = description
    return true
  }

  function setEnabled(value: boolean) {
    enabled.value = value
  }

  function reset() {
    styleDescription.value = ''
    enabled.value = false
  }

  watch(() => user.account, reset)

  return {
    styleDescription,
    enabled,
    styleInstruction,
    loadTranslationStyle,
    saveTranslationStyle,
    setEnabled,
    reset,
  }
})
