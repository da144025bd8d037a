/*
 * Holds the account's voice setting and whether it is being read or saved. Reading and saving draw
 * turns from one counter, so whichever began last decides both refs and an older answer is
 * dropped.
 */
import { ref } from 'vue'
import { useLatestOnly } from '../../foundation/latest-only'
import { queryAiSimulRealtimeVoiceSwitch, updateAiSimulRealtimeVoiceSwitch } from '../api'

/** Whether the translation speaks with the speakers' own voices; a setting of the account. */
export function useVoiceClone() {
  const voiceCloneEnabled = ref(false)
  const voiceCloneSettingLoading = ref(false)
  const turns = useLatestOnly()

  async function initializeVoiceCloneSetting() {
    const turn = turns.begin()
    voiceCloneSettingLoading.value = true
    voiceCloneEnabled.value = false
    // A failed request counts as off.
    const isEnabled = await queryAiSimulRealtimeVoiceSwitch().catch(() => false)
    if (!turn.isLatest) return
    voiceCloneEnabled.value = isEnabled
    voiceCloneSettingLoading.value = false
  }

  /** Answers whether the account has kept it. */
  async function updateVoiceCloneSetting(enabled: boolean) {
    const turn = turns.begin()
    // Kept because the switch shows the new value before the account has confirmed it.
    const previous = voiceCloneEnabled.value
    voiceCloneSettingLoading.value = true
    voiceCloneEnabled.value = enabled
    const isSaved = await updateAiSimulRealtimeVoiceSwitch(enabled).then(
      () => true,
      () => false,
    )
    // An overtaken call leaves the switch and the loading flag to the newer one, yet still answers
    // whether its own value was saved.
    if (turn.isLatest) {
      if (!isSaved) voiceCloneEnabled.value = previous
      voiceCloneSettingLoading.value = false
    }
    return isSaved
  }

  return {
    voiceCloneEnabled,
    voiceCloneSettingLoading,
    initializeVoiceCloneSetting,
    updateVoiceCloneSetting,
  }
}
