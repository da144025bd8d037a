import type { AudioDeviceList, AudioRecordType } from '../bridge/contract'
import { loadNativeModule } from '../native-modules'
import type { CaptureModule } from './capture-module'
import { type Initialize, logCode, logStatus, SAMPLE_RATE } from './capture-options'

type SetUp = (value: number) => unknown

interface Addon {
  initialize: Initialize
  setDriverType?: SetUp
  setMuteType?: SetUp
  setMixType?: SetUp
  setIfCheckMute?: SetUp
  setRecordMuteCntLimitTime?: SetUp
  setIfAdjustRecordingVolume?: SetUp
  startRecord(
    recordType: AudioRecordType,
    inputDevice: string,
    outputDevice: string,
    onSound: (event: unknown, pcm: Uint8Array | ArrayBuffer, value: unknown) => void,
    rate: number,
    channels: 1,
  ): number
  stopRecord?(): unknown
  uninitialize?(): unknown
  /** Microphones. */
  getOutRecordDeviceList(): AudioDeviceList
  /** Devices whose sound can be captured. */
  getInnerRecordDeviceList(): AudioDeviceList
  /** 1 for microphones, 0 for what is played; the default device comes first. */
  getDefaultRecordDeviceList?(kind: 0 | 1): AudioDeviceList
  checkPermission(): number
}

export function loadWindowsCapture(): CaptureModule {
  const path = 'recorder/win/mix_lib_node'
  console.log('[NativeLoader] Loading Windows addon:', path)
  const addon = loadNativeModule<Addon>(path)
  const current = (kind: 0 | 1) => addon.getDefaultRecordDeviceList?.(kind).deviceList[0] ?? ''

  return {
    initialize(logFolder) {
      addon.initialize(logStatus, logCode, logFolder)
      try {
        addon.setDriverType?.(1)
        addon.setMuteType?.(1)
        addon.setMixType?.(1)
        addon.setIfCheckMute?.(1)
        addon.setRecordMuteCntLimitTime?.(10)
        addon.setIfAdjustRecordingVolume?.(1)
      } catch (error) {
        console.warn('[RecorderService] Set-up of the capture module failed:', error)
      }
    },
    start: ({ recordType, inputDevice, outputDevice }, onSound) =>
      addon.startRecord(
        recordType,
        inputDevice,
        outputDevice,
        (_event, pcm) => onSound(pcm),
        SAMPLE_RATE,
        1,
      ),
    stop: () => addon.stopRecord?.(),
    restoreDevices() {},
    release: () => addon.uninitialize?.(),
    inputDevices: () => addon.getOutRecordDeviceList(),
    outputDevices: () => addon.getInnerRecordDeviceList(),
    currentInput: () => current(1),
    currentOutput: () => current(0),
    permission: () => (addon.checkPermission() === 0 ? 0 : 3),
    requestPermission: async () => true,
    isDriverInstalled: () => true,
    installDriver: () => 0,
  }
}
