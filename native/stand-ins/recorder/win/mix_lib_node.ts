/** Stands in for the capture module on Windows, in development and tests. */
import { deviceList, operations, startCapture, stopCapture } from '../capture'

type Deliver = (event: number, pcm: Buffer, value: number) => void

const SOUND = 1
/**
 * These settings have no effect on the sound; the call is noted by `operations` and answered with
 * 0.
 */
const accept = (_value: number) => 0

export default operations(settings => ({
  initialize: () => 0,
  uninitialize: stopCapture,
  setDriverType: accept,
  setMuteType: accept,
  setMixType: accept,
  setIfCheckMute: accept,
  setRecordMuteCntLimitTime: accept,
  setIfAdjustRecordingVolume: accept,
  startRecord(
    recordType: number,
    inputDevice: string,
    _outputDevice: string,
    deliver: Deliver,
    rate: number,
    _channels: 1,
  ) {
    return startCapture({
      recordType,
      inputDevice,
      rate,
      // This system's callback takes the kind of event first and the sound second.
      deliver: pcm => deliver(SOUND, pcm, 0),
    })
  },
  stopRecord: stopCapture,
  // Here "out" stands for the microphones and "inner" for the speakers.
  getOutRecordDeviceList: () => deviceList(settings().inputDevices),
  getInnerRecordDeviceList: () => deviceList(settings().outputDevices),
  getDefaultRecordDeviceList(kind: 0 | 1) {
    const { inputDevices, outputDevices } = settings()
    // The first device is the default one. `slice` leaves an empty list empty, where an index
    // would put undefined into it.
    return deviceList((kind === 1 ? inputDevices : outputDevices).slice(0, 1))
  },
  checkPermission: () => settings().permission,
}))
