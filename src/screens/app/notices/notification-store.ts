import { defineStore } from 'pinia'
import { ref } from 'vue'

/** Percentages, as the earphones report them; any may be missing. */
export interface HeadsetBatteryLevels {
  leftBattery?: number
  rightBattery?: number
  caseBattery?: number
}

export type NotificationType = 'headset-reconnecting' | 'headset-mode'

const CONNECTED_DISPLAY_DURATION = 3000

/** The one notice about the earphones that can stand above every page. */
export const useGlobalNotificationStore = defineStore('global-notification', () => {
  const visible = ref(false)
  const type = ref<NotificationType>('headset-reconnecting')
  const headsetBattery = ref<HeadsetBatteryLevels>({ leftBattery: 100, rightBattery: 100 })
  let hideTimer: ReturnType<typeof setTimeout> | undefined

  const hide = () => setVisible(false)

  function setVisible(value: boolean) {
    visible.value = value
    clearTimeout(hideTimer)
    if (value && type.value === 'headset-mode') {
      hideTimer = setTimeout(hide, CONNECTED_DISPLAY_DURATION)
    }
  }

  function showReconnecting() {
    type.value = 'headset-reconnecting'
    setVisible(true)
  }

  function showHeadsetMode(levels: HeadsetBatteryLevels = {}) {
    type.value = 'headset-mode'
    headsetBattery.value = { ...levels }
    setVisible(true)
  }

  return { visible, type, headsetBattery, setVisible, showReconnecting, showHeadsetMode, hide }
})
