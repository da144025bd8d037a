import { shell } from 'electron'
import { messageOf } from '@/common/error-message'
import type { AudioDeviceList, RecorderResult } from '../bridge/contract'
import { isMac } from '../system'
import type { CaptureModule } from './capture-module'

const MICROPHONE_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'
const INSTALLED = [200000, 0]

const noDevices = (): AudioDeviceList => ({ code: -1, deviceList: [] })

/** Devices, permission and driver as the capture module tells them; without an answer a fixed value. */
export class AudioDeviceManager {
  constructor(private readonly addon?: CaptureModule) {}

  getInputDevices = () => this.#ask('getInputDevices', addon => addon.inputDevices(), noDevices())
  getOutputDevices = () =>
    this.#ask('getOutputDevices', addon => addon.outputDevices(), noDevices())
  getCurrentInputDevice = () =>
    this.#ask('getCurrentInputDevice', addon => addon.currentInput(), '')
  getCurrentOutputDevice = () =>
    this.#ask('getCurrentOutputDevice', addon => addon.currentOutput(), '')
  /** 0 to 3; 3 is granted. */
  checkMicPermission = () => this.#ask('checkMicPermission', addon => addon.permission(), 0)

  async requestMicPermission() {
    try {
      return (await this.addon?.requestPermission()) ?? false
    } catch (error) {
      logFailure('requestMicPermission', error)
      return false
    }
  }

  openMicPrivacySetting() {
    if (!isMac) return
    shell
      .openExternal(MICROPHONE_SETTINGS)
      .catch(error => logFailure('openMicPrivacySetting', error))
  }

  checkVirtualDriver() {
    const installed = this.#ask('checkVirtualDriver', addon => addon.isDriverInstalled(), false)
    return { installed, needUpdate: false }
  }

  installVirtualDriver(): RecorderResult {
    try {
      if (!this.addon) throw new Error('设备管理器未初始化')
      const code = this.addon.installDriver()
      return INSTALLED.includes(code)
        ? { success: true }
        : { success: false, error: `code=${code}` }
    } catch (error) {
      logFailure('installVirtualDriver', error)
      return { success: false, error: messageOf(error) }
    }
  }

  /** The chosen microphone; the system's own takes the place of one that has been unplugged. */
  pickInputDevice(chosen?: string) {
    const { deviceList } = this.getInputDevices()
    const isGone = chosen && deviceList.length > 0 && !deviceList.includes(chosen)
    return isGone || chosen === undefined ? this.pickDefaultInputDevice() : chosen
  }

  /** What to capture when the user hasn't chosen a microphone. */
  pickDefaultInputDevice() {
    return (
      this.addon?.systemDevices?.input ||
      this.getCurrentInputDevice() ||
      (this.getInputDevices().deviceList[0] ?? '')
    )
  }

  pickDefaultOutputDevice() {
    return (
      this.addon?.systemDevices?.output ||
      this.getCurrentOutputDevice() ||
      (this.getOutputDevices().deviceList[0] ?? '')
    )
  }

  #ask<Answer>(operation: string, ask: (addon: CaptureModule) => Answer, failure: Answer) {
    if (!this.addon) return failure
    try {
      return ask(this.addon)
    } catch (error) {
      logFailure(operation, error)
      return failure
    }
  }
}

const logFailure = (operation: string, error: unknown) =>
  console.error(`[AudioDeviceManager] ${operation} failed:`, error)
