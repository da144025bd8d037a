/** Whether the session's headset is there, with both earbuds. */
import { isEarbudConnected } from '@/common/earbud'
import type { HeadsetDeviceInfo, HeadsetSnapshot } from '../../bridge/contract'

export class DeviceAvailability {
  #connected = true
  #left = true
  #right = true

  get isAvailable() {
    return this.#connected && this.hasBothEarbuds
  }

  get hasBothEarbuds() {
    return this.#left && this.#right
  }

  /** The earbud that is missing while the other one is there. */
  get missingEarbud(): 'left' | 'right' | undefined {
    if (this.#left === this.#right) return undefined
    return this.#left ? 'right' : 'left'
  }

  /** Why a session without it pauses. */
  get loss() {
    return this.missingEarbud ? 'singleEarDisconnected' : 'deviceDisconnected'
  }

  get earbuds() {
    return { leftEarConnected: this.#left, rightEarConnected: this.#right }
  }

  lose() {
    this.#connected = false
    this.#left = false
    this.#right = false
  }

  /** Complete, as at the beginning, until more is known. */
  regain() {
    this.#connected = true
    this.#left = true
    this.#right = true
  }

  /** An earbud of which nothing is said stays as it was. */
  updateEarbuds({ leftState, rightState }: HeadsetDeviceInfo) {
    if (leftState !== undefined) this.#left = isEarbudConnected(leftState)
    if (rightState !== undefined) this.#right = isEarbudConnected(rightState)
  }

  update(isConnected: boolean, info: HeadsetDeviceInfo | undefined) {
    this.#connected = isConnected
    this.#left = isConnected && info !== undefined && isEarbudConnected(info.leftState)
    this.#right = isConnected && info !== undefined && isEarbudConnected(info.rightState)
  }
}

/** The device must be the one with which the session began, and ready to talk. */
export function isReady(
  { connectionState, connectedDevice, transportInfo }: HeadsetSnapshot,
  id: string,
) {
  const { serviceReady, writeReady, notifyReady } = transportInfo
  const isSame = connectionState === 'connected' && connectedDevice?.deviceId === id
  return isSame && serviceReady && writeReady && notifyReady
}
