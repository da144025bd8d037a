import { getRecorderService } from './recorder-service'

/** Runs once the quit is allowed, while the windows close. */
export async function releaseRecorder() {
  const recorder = getRecorderService()
  if (recorder.isBusy()) await recorder.stopRecording()
  recorder.cleanup()
}
