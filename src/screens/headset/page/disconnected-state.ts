import { useHeadsetStore } from '../earbuds/headset-store'

/** "full": the headset or both earbuds are gone; else the side that is missing. */
export type DisconnectedState = 'full' | 'left' | 'right'

/** What is missing of the earbuds; nothing before they have ever been connected. */
export function disconnectedState(): DisconnectedState | undefined {
  const headset = useHeadsetStore()
  if (!headset.hasConnectedBefore) return
  if (!headset.isConnected) return 'full'
  if (!headset.deviceInfo) return
  const { isLeftEarConnected: left, isRightEarConnected: right } = headset
  if (!left && !right) return 'full'
  if (!left) return 'left'
  return right ? undefined : 'right'
}
