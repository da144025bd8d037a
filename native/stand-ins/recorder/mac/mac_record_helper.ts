/** Stands in for the capture module on macOS, in development and tests. */
import { deviceList, operations, startCapture, stopCapture } from '../capture'

type Deliver = (pcm: Buffer, value: number, recordType: number) => void

const DRIVER_MISSING = 200001
const DRIVER_FOUND = 200000

/**
 * Undefined until an installation succeeds; from then on it outranks the `driverInstalled` setting
 * for as long as the process runs.
 */
let isDriverInstalled: boolean | undefined

export default operations(settings => ({
  initialize: () => 0,
  unInitialize: stopCapture,
  startRecord(
    recordType: number,
    inputDevice: string,
    _outputDevice: string,
    deliver: Deliver,
    rate: number,
  ) {
    return startCapture({
      recordType,
      inputDevice,
      rate,
      // This system's callback takes the sound first, then a number and the record type it was
      // started with.
      deliver: pcm => deliver(pcm, 0, recordType),
    })
  },
  stopAudioCapture: stopCapture,
  resetDefaultInputOutputDevice: () => 0,
  getInputDevices: () => deviceList(settings().inputDevices),
  getOutputDevices: () => deviceList(settings().outputDevices),
  // With an empty list the name is '' instead of undefined.
  curInputDevice: () => ({ deviceName: settings().inputDevices[0] ?? '' }),
  curOutputDevice: () => ({ deviceName: settings().outputDevices[0] ?? '' }),
  checkPermission: () => settings().permission,
  requestMicPermission(answer: (status: number) => void) {
    const { grants } = settings()
    // The answer comes 50 ms after the request has returned, 1 for yes and 0 for no. With `grants`
    // null the callback is never called.
    if (grants !== null) setTimeout(() => answer(grants ? 1 : 0), 50)
  },
  isDriverInstalled: () =>
    (isDriverInstalled ?? settings().driverInstalled) ? DRIVER_FOUND : DRIVER_MISSING,
  installDriver(_path: string) {
    const { installCode } = settings()
    // 0 and 200000 both count as success; other codes are handed back and change nothing.
    if (installCode === DRIVER_FOUND || installCode === 0) isDriverInstalled = true
    return installCode
  },
}))
