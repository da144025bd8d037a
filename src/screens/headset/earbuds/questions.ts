/*
 * Puts questions and switch changes to the connected earbuds over the bridge and stores the
 * outcome in the shared headset state. Every request goes through `ask`, which gets the bridge,
 * notes the current device and lets the `keep` callback store something only if that device is
 * still connected and current afterwards. Getters store what the earbuds answered, while setters
 * store the value they sent, once the call has succeeded.
 */
import type { HeadsetDeviceInfo, HeadsetSideSoundState } from '@/shell/bridge/contract'
import type { DesktopBridge } from '../../foundation/bridge'
import type { HeadsetState } from './headset-state'

type HeadsetBridge = DesktopBridge['headset']

interface Connection {
  /** The bridge while a headset is connected; raises an error otherwise. */
  connected: (operation: string) => Promise<HeadsetBridge>
  keepError: (error: unknown, operation: string) => void
  onDeviceInfo: () => unknown
}

/** What connected earbuds can be asked, and their switches for the sound that passes through. */
export function useQuestions(
  state: HeadsetState,
  { connected, keepError, onDeviceInfo }: Connection,
) {
  const { known } = state

  /** Asks the connected earbuds; the answer counts only while they are the same ones. */
  async function ask<Value>(
    operation: string,
    question: (headset: HeadsetBridge) => Promise<Value>,
    keep: (value: Value) => void,
  ) {
    // Stands outside the `try`, so an error raised here goes to the caller without passing through
    // `keepError` below.
    const headset = await connected(operation)
    // Has to be read before the question is sent: other earbuds may be current by the time the
    // answer comes, and only this id shows it.
    const deviceId = known.currentDeviceId.value
    try {
      const value = await question(headset)
      if (known.isConnected.value && known.currentDeviceId.value === deviceId) keep(value)
      // The caller gets the value even when it came too late to be kept.
      return value
    } catch (error) {
      keepError(error, operation)
      throw error
    }
  }

  const getDeviceInfo = () =>
    ask(
      'getDeviceInfo',
      headset => headset.getDeviceInfo(),
      info => {
        known.deviceInfo.value = info
        // Runs only for an answer that is kept, and nothing waits for it, so the question resolves
        // without its outcome.
        void onDeviceInfo()
      },
    )

  const queryDeviceInfo =
    (operation: 'getSystemInfo' | 'getVersion' | 'getBattery' | 'getDeviceState') => () =>
      ask<HeadsetDeviceInfo>(operation, headset => headset[operation](), state.mergeDeviceInfo)

  const getWorkState = () =>
    ask('getWorkState', headset => headset.getWorkState(), state.setWorkState)

  const switchSound =
    (
      operation: 'setOriginalSoundEnabled' | 'setTranslatedSoundEnabled',
      field: 'originalEnabled' | 'translatedEnabled',
    ) =>
    (enabled: boolean) =>
      ask(
        operation,
        headset => headset[operation](enabled),
        () => {
          // Read after the call, so a state that arrived meanwhile is built upon. With both
          // switches on, turning the original off gives `originalEnabled: false` and leaves
          // `translatedEnabled: true`. While no state is known nothing is stored, because the
          // other switch would have to be invented.
          const switches = known.soundSwitchState.value
          if (switches) known.soundSwitchState.value = { ...switches, [field]: enabled }
        },
      )

  const getSoundSwitchState = () =>
    ask(
      'getSoundSwitchState',
      headset => headset.getSoundSwitchState(),
      switches => {
        known.soundSwitchState.value = switches
      },
    )

  const keepSides = (sides: HeadsetSideSoundState) => {
    known.originalSideSoundState.value = sides
  }
  const setOriginalSideSoundState = (sides: HeadsetSideSoundState) =>
    ask(
      'setOriginalSideSoundState',
      headset => headset.setOriginalSideSoundState(sides),
      () => keepSides(sides),
    )
  const getOriginalSideSoundState = () =>
    ask('getOriginalSideSoundState', headset => headset.getOriginalSideSoundState(), keepSides)

  return {
    getDeviceInfo,
    getSystemInfo: queryDeviceInfo('getSystemInfo'),
    getVersion: queryDeviceInfo('getVersion'),
    getBattery: queryDeviceInfo('getBattery'),
    getDeviceState: queryDeviceInfo('getDeviceState'),
    getWorkState,
    setOriginalSoundEnabled: switchSound('setOriginalSoundEnabled', 'originalEnabled'),
    setTranslatedSoundEnabled: switchSound('setTranslatedSoundEnabled', 'translatedEnabled'),
    getSoundSwitchState,
    setOriginalSideSoundState,
    getOriginalSideSoundState,
  }
}
