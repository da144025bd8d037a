import { computed, nextTick, ref, watch } from 'vue'
import { holdOwner } from '../../foundation/belongings'
import { showFailure } from '../../foundation/failure'
import { store } from '../../foundation/storage'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { isChineseWithEnglish } from '../languages/groups'
import { useAiSimulLanguageListStore } from '../languages/language-list-store'
import { useAiSimulSessionStore } from '../session/session-store'
import { text } from '../text'

const VOICE_CLONE_CONFIRMED_STORAGE_KEY = 'ai_simul_voice_clone_confirmed'

/** Asked for once on this computer. */
const hasConsent = () => localStorage.getItem(VOICE_CLONE_CONFIRMED_STORAGE_KEY) === 'true'
const rememberConsent = () => store(VOICE_CLONE_CONFIRMED_STORAGE_KEY, 'true')

/** The switch for cloned voices, which needs the speakers' consent first. */
export function useVoiceCloneChoice() {
  const session = useAiSimulSessionStore()
  const user = useUserStore()
  const languages = useAiSimulLanguageListStore()

  const isAvailable = computed(() =>
    isChineseWithEnglish(languages.sourceLang, languages.targetLang),
  )
  const isAskingConsent = ref(false)
  watch(isAvailable, available => {
    if (!available) isAskingConsent.value = false
  })

  async function save(enabled: boolean) {
    const isSameOwner = holdOwner()
    const isSaved = await session.updateVoiceCloneSetting(enabled)
    if (!isSaved && isSameOwner()) showFailure()
    return isSaved
  }

  async function choose(enabled: boolean) {
    if (!enabled || hasConsent()) return save(enabled)
    // The question takes the switch away, which first puts itself back.
    await nextTick()
    isAskingConsent.value = true
  }

  async function consent() {
    if (!(await save(true))) return
    rememberConsent()
    isAskingConsent.value = false
    toast.success(text('settingsPanel.voiceCloneConfirm.enabled'))
  }

  // The setting is the account's, and a slow service may tell only now that it is the enterprise's.
  watch(
    () => user.account,
    async account => {
      if (!account) return
      await session.initializeVoiceCloneSetting()
      if (session.voiceCloneEnabled) rememberConsent()
    },
    { immediate: true },
  )

  return { isAvailable, isAskingConsent, choose, consent }
}
