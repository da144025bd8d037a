export {
  type Capture,
  CaptureError,
  type CaptureFailure,
  isCaptureAvailable,
  releaseCaptureModule,
  soundDevices,
  startCapture,
} from './capture'
