/** The headset's records as the diagnostics log keeps them: without anything that tells whose it is. */
import type { HeadsetDeviceInfo, HeadsetEvent, HeadsetSnapshot } from '../../../bridge/contract'
import { maskIdentifier } from './mask-identifier'

export function summarizeHeadsetSnapshot(snapshot: HeadsetSnapshot) {
  const { bluetoothState, connectionState, connectedDevice, transportInfo } = snapshot
  return {
    bluetoothState,
    connectionState,
    connectedDeviceId: maskIdentifier(connectedDevice?.deviceId),
    connectedDeviceName: connectedDevice?.name,
    transportInfo,
    recorderState: snapshot.recorderState,
    activeSessionId: maskIdentifier(snapshot.activeSessionId),
    workState: snapshot.workState,
  }
}

/**
 * Fields are picked by name, so one added to HeadsetDeviceInfo stays out of the log until it is
 * listed here.
 */
export function summarizeDeviceInfo(info: HeadsetDeviceInfo) {
  const { model, leftState, rightState, leftBattery, rightBattery, caseBattery } = info
  const { leftVersion, rightVersion, caseVersion } = info
  return {
    model,
    caseSerialNumber: maskIdentifier(info.caseSerialNumber),
    leftState,
    rightState,
    leftBattery,
    rightBattery,
    caseBattery,
    leftVersion,
    rightVersion,
    caseVersion,
  }
}

/**
 * Anchored at both ends, so the whole property name must fit: caseSerialNumber does, category
 * doesn't.
 */
const identifying = /^(deviceId|sessionId|.*SerialNumber|.*MacAddress)$/

export function summarizeEvent({ event, payload }: HeadsetEvent) {
  // A payload that isn't an object has no property names to go by and is passed on as it is.
  if (typeof payload !== 'object' || payload === null) return { headsetEvent: event, payload }
  const masked = Object.entries(payload).map(([name, value]) => [
    name,
    identifying.test(name) && typeof value === 'string' ? maskIdentifier(value) : value,
  ])
  // These are the names that sdkLine reads; level, category and message don't match the pattern,
  // so it finds them unchanged. An identifier such as AB12345678 becomes ***345678.
  return { headsetEvent: event, payload: Object.fromEntries(masked) }
}
