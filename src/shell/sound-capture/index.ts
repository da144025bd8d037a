export type { AudioDeviceManager } from './audio-device-manager'
export {
  type Capture,
  CaptureError,
  type CaptureFailure,
  isCaptureAvailable,
  releaseCaptureModule,
  soundDevices,
  startCapture,
} from './capture'
export type { CaptureSource } from './capture-module'
