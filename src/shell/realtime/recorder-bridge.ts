/** Connects the recorder with the pages. */
import { powerMonitor } from 'electron'
import type { ParagraphsUpdate, RecorderError, RecorderStatus } from '../bridge/contract'
import { serve } from '../bridge/serve'
import { Listeners } from '../listeners'
import { isCaptureAvailable, soundDevices } from '../sound-capture'
import { broadcast } from '../windows'
import { ParagraphFeed } from './paragraph-feed'
import { getRecorderService } from './recorder-service'
import { closeFloatingSubtitleWindow } from './subtitle-window'

/** For the rest of the shell. */
export const recorderStatus = new Listeners<RecorderStatus>('[recorder-ipc] A listener failed:')

export function registerRecorderIpc() {
  const recorder = getRecorderService()
  const paragraphs = new ParagraphFeed()

  powerMonitor.on('suspend', () => {
    if (recorder.getStatus() === 'recording') void recorder.pauseRecording()
  })

  /** For pages that begin when it has been told. */
  let lastError: RecorderError | undefined
  recorder.initialize({
    onStatusChange(status) {
      if (status !== 'paused') lastError = undefined
      broadcast('recorder.onStatusChange', { status })
      recorderStatus.tell(status)
      if (status !== 'idle') return
      paragraphs.reset()
      // Here and not in the main page, which may be loading or gone.
      closeFloatingSubtitleWindow()
    },
    onError(error) {
      if (!error.isPast) lastError = error
      broadcast('recorder.onError', error)
    },
    onParagraphsUpdate(snapshot) {
      const update = paragraphs.changeTo(snapshot)
      if (lastError?.code === 'RECOGNITION_ERROR' && hasWords(update)) lastError = undefined
      broadcast('recorder.onParagraphsUpdate', update)
    },
    onRecordIdAssigned: recordId => broadcast('recorder.onRecordIdAssigned', { recordId }),
    onRecordSaved: recordId => broadcast('recorder.onRecordSaved', { recordId }),
  })

  serve('recorder', {
    start: options => recorder.startRecording(options),
    pause: () => recorder.pauseRecording(),
    resume: () => recorder.resumeRecording(),
    stop: () => recorder.stopRecording(),
    getStatus: () => recorder.getStatus(),
    getParagraphs: () => paragraphs.present,
    getError: () => lastError,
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

const hasWords = ({ source, target }: ParagraphsUpdate) =>
  source.paragraphs.length + target.paragraphs.length > 0
