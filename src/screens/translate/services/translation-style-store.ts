import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { SUCCESS } from '@/common/platform-frame'
import { fetchUserTransConfig, updateUserTransConfig } from '../../foundation/api/records'
import { useUserStore } from '../../foundation/user-store'

const SETTING_KEY = 'transStylePromptWebText'

/** How translations are to read, in the user's words. The service keeps the words, not the switch. */
export const useTranslationStyleStore = defineStore('text-tran-translation-style', () => {
  const user = useUserStore()

  const styleDescription = ref('')
  const enabled = ref(false)
  const styleInstruction = computed(() => (enabled.value ? styleDescription.value : ''))

  async function loadTranslationStyle() {
    const userid = user.userInfo?.userid
    if (!userid) return
    try {
      const { code, data } = await fetchUserTransConfig({ settingKeys: [SETTING_KEY] })
      if (user.userInfo?.userid !== userid) return
      if (code !== SUCCESS || !Array.isArray(data) || data.length === 0) return
      styleDescription.value = data.find(({ key }) => key === SETTING_KEY)?.value ?? ''
      enabled.value = false
    } catch (error) {
      console.warn('The translation style is not available:', error)
    }
  }

  /** Answers whether the service has taken the description. */
  async function saveTranslationStyle(description: string) {
    const { code } = await updateUserTransConfig({
      settings: [{ key: SETTING_KEY, value: description }],
    })
    if (code !== SUCCESS) return false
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
