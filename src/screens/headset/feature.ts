import { onScopeDispose, watch } from 'vue'
import type { Feature } from '../app/features'
import { useUserStore } from '../foundation/user-store'
import { useHeadsetStore } from './earbuds/headset-store'

/** The earbuds connect by themselves while somebody is signed in. */
function followLogin() {
  const user = useUserStore()
  const headset = useHeadsetStore()
  watch(
    () => user.isLoggedIn,
    isLoggedIn => (isLoggedIn ? headset.startAutoConnect() : headset.stopAutoConnect()),
    { immediate: true },
  )
  onScopeDispose(headset.dispose)
}

export default {
  setup: followLogin,
  headset() {
    const { isConnected, isLeftEarConnected, isRightEarConnected, deviceInfo } = useHeadsetStore()
    if (!isConnected) return
    const { leftBattery, rightBattery } = deviceInfo ?? {}
    return { isReady: isLeftEarConnected && isRightEarConnected, leftBattery, rightBattery }
  },
} satisfies Feature
