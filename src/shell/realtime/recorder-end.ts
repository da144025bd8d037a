/** The end of the application must not cut off a record whose last words are still on their way. */
import { app, type Event } from 'electron'
import { getRecorderService } from './recorder-service'

/** Runs once the quit is allowed, while the windows close. */
export function releaseRecorder() {
  const recorder = getRecorderService()
  if (!recorder.isBusy()) return recorder.cleanup()
  app.once('will-quit', waitForRecord)
  return recorder.stopRecording()
}

function waitForRecord(event: Event) {
  const recorder = getRecorderService()
  if (!recorder.isBusy()) return recorder.cleanup()
  event.preventDefault()
  void recorder.stopRecording().finally(() => {
    recorder.cleanup()
    app.exit()
  })
}
