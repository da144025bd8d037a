/** Connects the recorder with the pages. */
import { powerMonitor } from 'electron'
import { serve } from '../bridge/serve'
import { isCaptureAvailable, soundDevices } from '../sound-capture'
import { broadcast } from '../windows'
import { ParagraphFeed } from './paragraph-feed'
import { getRecorderService } from './recorder-service'

export function registerRecorderIpc() {
  const recorder = getRecorderService()
  const paragraphs = new ParagraphFeed()

  powerMonitor.on('suspend', () => {
    if (recorder.getStatus() !== 'recording') return
    recorder
      .pauseRecording()
      .catch(error => console.error('[recorder-ipc] pause on suspend failed:', error))
  })

  recorder.initialize({
    onStatusChange(status) {
      if (status === 'idle') paragraphs.reset()
      broadcast('recorder.onStatusChange', { status })
    },
    onError: error => broadcast('recorder.onError', error),
    onParagraphsUpdate(snapshot) {
      // The last words of a meeting that has ended must not open the next one.
      if (recorder.getStatus() === 'idle') return
      broadcast('recorder.onParagraphsUpdate', paragraphs.changeTo(snapshot))
    },
    onRecordIdAssigned: recordId => broadcast('recorder.onRecordIdAssigned', { recordId }),
  })

  serve('recorder', {
    start: options => recorder.startRecording(options),
    pause: () => recorder.pauseRecording(),
    resume: () => recorder.resumeRecording(),
    stop: () => recorder.stopRecording(),
    getStatus: () => recorder.getStatus(),
    getParagraphs: () => paragraphs.present,
    updateParams: params => recorder.updateParams(params),
    switchAudioSource: ({ recordType, inputDevice }) =>
      recorder.switchAudioSource(recordType, inputDevice),
    switchLanguage: ({ sourceLang, targetLang }) => recorder.switchLanguage(sourceLang, targetLang),
    isAvailable: isCaptureAvailable,
    getDevices() {
      const devices = soundDevices()
      return {
        input: devices.getInputDevices(),
        output: devices.getOutputDevices(),
        currentInput: devices.getCurrentInputDevice(),
        currentOutput: devices.getCurrentOutputDevice(),
      }
    },
    checkPermission: () => soundDevices().checkMicPermission(),
    requestPermission: () => soundDevices().requestMicPermission(),
    openMicPrivacySetting: () => soundDevices().openMicPrivacySetting(),
    checkDriver: () => soundDevices().checkVirtualDriver(),
    installDriver: () => soundDevices().installVirtualDriver(),
  })
}
