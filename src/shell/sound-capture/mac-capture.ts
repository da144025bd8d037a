import { join } from 'node:path'
import type { AudioDeviceList, AudioRecordType } from '../bridge/contract'
import { getNativeBaseDir, loadNativeModule } from '../native-modules'
import type { CaptureModule } from './capture-module'
import { type Initialize, logCode, logStatus, SAMPLE_RATE } from './capture-options'

type CurrentDevice = () => { deviceName?: string } | null | undefined

interface Addon {
  initialize: Initialize
  startRecord(
    recordType: AudioRecordType,
    inputDevice: string,
    outputDevice: string,
    onSound: (pcm: Uint8Array | ArrayBuffer, value: unknown, recordType: unknown) => void,
    rate: number,
  ): number
  stopAudioCapture?(): unknown
  resetDefaultInputOutputDevice?(): unknown
  unInitialize?(): unknown
  getInputDevices(): AudioDeviceList
  getOutputDevices(): AudioDeviceList
  curInputDevice?: CurrentDevice
  curOutputDevice?: CurrentDevice
  currentPlayDevice?: CurrentDevice
  checkPermission(): number
  /** Calls back with 1 when the user agrees. */
  requestMicPermission(onAnswer: (status: number) => void): void
  isDriverInstalled(): number
  installDriver(path: string): number
}

const DRIVER_NOT_INSTALLED = 200001

export function loadMacCapture(): CaptureModule {
  const path = 'recorder/mac/mac_record_helper'
  console.log('[NativeLoader] Loading Mac addon:', path)
  const addon = loadNativeModule<Addon>(path)

  return {
    initialize: logFolder => void addon.initialize(logStatus, logCode, logFolder),
    start: ({ recordType, inputDevice, outputDevice }, onSound) =>
      addon.startRecord(recordType, inputDevice, outputDevice, pcm => onSound(pcm), SAMPLE_RATE),
    stop: () => addon.stopAudioCapture?.(),
    restoreDevices: () => addon.resetDefaultInputOutputDevice?.(),
    release: () => addon.unInitialize?.(),
    inputDevices: () => addon.getInputDevices(),
    outputDevices: () => addon.getOutputDevices(),
    currentInput: () => addon.curInputDevice?.()?.deviceName ?? '',
    currentOutput: () =>
      (addon.curOutputDevice?.() ?? addon.currentPlayDevice?.())?.deviceName ?? '',
    systemDevices: { input: 'SYSTEM_INPUT_DEVICE', output: 'SYSTEM_OUTPUT_DEVICE' },
    permission: () => addon.checkPermission(),
    requestPermission: () =>
      new Promise(resolve => addon.requestMicPermission(status => resolve(status === 1))),
    isDriverInstalled: () => addon.isDriverInstalled() !== DRIVER_NOT_INSTALLED,
    installDriver: () =>
      addon.installDriver(
        join(getNativeBaseDir(), 'recorder/mac/plugins/EcholinAudioDevice.driver'),
      ),
  }
}
