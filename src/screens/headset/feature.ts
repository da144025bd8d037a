/*
 * Ties the earbuds and the interpretation session to the app: setup starts both followers, and the
 * task, dialogs and headset entries let the app ask about them or stop the session. The entries
 * look the stores up on each call, so they report the state of that moment.
 */
import { onScopeDispose, watch } from 'vue'
import type { Feature } from '../app/features'
import { REALTIME_TASK_IDS } from '../app/takeover'
import { useUserStore } from '../foundation/user-store'
import { useHeadsetStore } from './earbuds/headset-store'
import AiSimulSessionDialogs from './session/AiSimulSessionDialogs.vue'
import { announceHistory } from './session/failures'
import { useAiSimulSessionStore } from './session/session-store'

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

/** A session goes on in the shell, whatever page is shown, and may be there already. */
async function followSession() {
  const session = useAiSimulSessionStore()
  // Must come before the `await`, since the active effect scope is no longer set once the function
  // has been suspended.
  onScopeDispose(session.dispose)
  try {
    await session.initialize()
  } catch (error) {
    console.warn('[AiSimul] the session is not followed:', error)
  }
}

export default {
  setup() {
    followLogin()
    return followSession()
  },
  task: {
    id: REALTIME_TASK_IDS.AI_SIMULTANEOUS_INTERPRETATION,
    state() {
      const { snapshot, isStarting } = useAiSimulSessionStore()
      // Tested first, because the next line would count `stopping` as active.
      if (snapshot.status === 'stopping') return 'stopping'
      return snapshot.status !== 'idle' || isStarting ? 'active' : 'idle'
    },
    async stop(reason) {
      const session = useAiSimulSessionStore()
      // Cleared before stopping, so that the event read below cannot be one left from an earlier
      // session.
      session.clearLastEndedEvent()
      const result = await session.stop(reason)
      if (!result.ok) throw new Error(result.error.message)
      announceHistory(session.lastEndedEvent?.historySaveStatus)
    },
  },
  dialogs: AiSimulSessionDialogs,
  headset() {
    const { isConnected, isLeftEarConnected, isRightEarConnected, deviceInfo } = useHeadsetStore()
    if (!isConnected) return
    const { leftBattery, rightBattery } = deviceInfo ?? {}
    return { isReady: isLeftEarConnected && isRightEarConnected, leftBattery, rightBattery }
  },
} satisfies Feature
