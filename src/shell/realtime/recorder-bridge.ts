/** Connects the recorder with the pages. */
import { powerMonitor } from 'electron'
import { serve } from '../bridge/serve'
import { broadcast } from '../windows'
import { ParagraphFeed } from './paragraph-feed'
import { getRecorderService } from './recorder-service'

const noDevices = () => ({ code: -1, deviceList: [] })

export function registerRecorderIpc() {
  const recorder = getRecorderService()
  const paragraphs = new ParagraphFeed()
  const devices = () => recorder.getDeviceManager()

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
    getDevices: () => ({
      input: devices()?.getInputDevices() ?? noDevices(),
      output: devices()?.getOutputDevices() ?? noDevices(),
      currentInput: devices()?.getCurrentInputDevice() ?? '',
      currentOutput: devices()?.getCurrentOutputDevice() ?? '',
    }),
    checkPermission: () => devices()?.checkMicPermission() ?? 0,
    requestPermission: () => devices()?.requestMicPermission() ?? false,
    openMicPrivacySetting: () => devices()?.openMicPrivacySetting(),
    checkDriver: () => devices()?.checkVirtualDriver() ?? { installed: false, needUpdate: false },
    installDriver: () =>
      devices()?.installVirtualDriver() ?? { success: false, error: '设备管理器未初始化' },
  })
}
