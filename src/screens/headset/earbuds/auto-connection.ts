import type { HeadsetDevice } from '@/shell/bridge/contract'
import { useGlobalNotificationStore } from '../../app/notices/notification-store'
import type { HeadsetState } from './headset-state'

const RETRY_DELAY = 5000

interface Actions {
  initialize: () => Promise<void>
  refresh: () => Promise<HeadsetDevice[]>
  connect: (deviceId?: string) => Promise<unknown>
  getDeviceInfo: () => Promise<unknown>
  isBusy: () => boolean
}

/** From one call of `start` to the next, or to `stop`. */
interface Session {
  hasConnected: boolean
  /** What the last notice said: each is shown once for each time that the connection is lost or made. */
  told?: 'loss' | 'connection'
}

/** Tries to connect the first headset found until one is, and tells of its comings and goings. */
export function useAutoConnection({ known, upsertDevice }: HeadsetState, actions: Actions) {
  const notices = useGlobalNotificationStore()
  let session: Session | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isAttempting = false
  let isReconnecting = false

  function start() {
    session = { hasConnected: false }
    cancelTimer()
    void attempt()
  }

  function stop() {
    session = undefined
    cancelTimer()
    notices.hide()
  }

  function cancelTimer() {
    clearTimeout(timer)
    timer = undefined
  }

  function schedule(delay = RETRY_DELAY) {
    if (!session || session.hasConnected || known.capabilities.value?.available === false) return
    if (timer !== undefined && delay > 0) return
    cancelTimer()
    timer = setTimeout(() => {
      timer = undefined
      void attempt()
    }, delay)
  }

  async function attempt() {
    if (isAttempting || !session) return
    isAttempting = true
    const own = session
    try {
      await connectFirst(() => session === own)
    } catch (error) {
      console.warn('[HeadsetStore] automatic headset connection failed:', error)
    }
    isAttempting = false
    if (session === own) return lookAgain()
    // Another session has begun meanwhile, and has had no attempt of its own.
    if (session) session.hasConnected = false
    schedule(0)
  }

  async function connectFirst(isCurrent: () => boolean) {
    await actions.initialize()
    const { isSupported, isConnected, bluetoothState, deviceInfo } = known
    if (!isCurrent() || !isSupported.value || bluetoothState.value === 'poweredOff') return
    if (!isConnected.value) {
      const [first] = await actions.refresh()
      if (!isCurrent()) return
      if (!isConnected.value) {
        if (!first) return
        await actions.connect(first.deviceId)
      }
    }
    if (!isCurrent() || !isConnected.value) return
    if (!deviceInfo.value) await actions.getDeviceInfo()
    if (!isCurrent() || !isConnected.value) return
    handleConnected()
    await showConnection()
    cancelTimer()
  }

  function handleConnected() {
    known.hasConnectedBefore.value = true
    if (!session) return
    const isReconnection = session.hasConnected
    session.hasConnected = true
    if (session.told === 'loss') session.told = undefined
    if (isReconnection && !isAttempting) void showConnection()
  }

  async function showConnection() {
    const own = session
    if (!own || !known.isConnected.value) return
    try {
      if (!known.deviceInfo.value) await actions.getDeviceInfo()
    } catch (error) {
      console.warn('[HeadsetStore] headset information failed:', error)
      lookAgain()
    }
    if (session !== own || !known.isConnected.value || own.told === 'connection') return
    own.told = 'connection'
    const { leftBattery, rightBattery, caseBattery } = known.deviceInfo.value ?? {}
    notices.showHeadsetMode({ leftBattery, rightBattery, caseBattery })
  }

  function handleLoss() {
    if (!session || session.told === 'loss' || !known.isSupported.value) return
    // It may be looking again for earbuds of which the user has been told.
    if (!session.hasConnected && !session.told) return
    session.told = 'loss'
    notices.showReconnecting()
  }

  async function handleReconnectAvailable(device: HeadsetDevice) {
    upsertDevice(device)
    if (!session?.hasConnected || known.isConnected.value || isReconnecting || actions.isBusy())
      return
    isReconnecting = true
    try {
      await actions.connect(device.deviceId)
    } catch (error) {
      console.warn('[HeadsetStore] headset reconnect failed:', error)
    }
    isReconnecting = false
    lookAgain()
  }

  /**
   * Earbuds that were lost during an attempt may not offer themselves again, nor tell by themselves what they
   * were asked in vain: it goes on as at the beginning.
   */
  function lookAgain() {
    const isComplete = known.isConnected.value && known.deviceInfo.value
    if (session && !isComplete) session.hasConnected = false
    schedule()
  }

  return { start, stop, schedule, handleConnected, handleLoss, handleReconnectAvailable }
}
