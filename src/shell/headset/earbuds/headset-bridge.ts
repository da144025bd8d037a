/** Opens the earbuds to the pages. */
import { serializeHeadsetError } from '@/common/headset-error'
import type { HeadsetDataFrame, HeadsetInvokeResult } from '../../bridge/contract'
import { listenersOf } from '../../bridge/listeners-of'
import { serve } from '../../bridge/serve'
import { broadcast } from '../../windows'
import { getHeadsetService } from './headset'
import {
  parseOriginalSideSoundState,
  parsePauseOptions,
  parsePlayerFeedOptions,
  parsePlayerOptions,
  parseResumeOptions,
  parseStartOptions,
  readBoolean,
  readRequiredString,
} from './headset-arguments'

let isRegistered = false

export function registerHeadsetIpc() {
  if (isRegistered) return
  isRegistered = true
  const headset = getHeadsetService()
  headset.subscribeEvent(event => broadcast('headset.onEvent', event))
  headset.subscribeData(sendData)

  serve('headset', {
    getCapabilities: () => execute('getCapabilities', () => headset.getCapabilities()),
    getSnapshot: () => execute('getSnapshot', () => headset.getSnapshot()),
    initialize: () => execute('initialize', () => headset.initialize()),
    refresh: () => execute('refresh', () => headset.refresh()),
    connect: deviceId =>
      execute('connect', () =>
        headset.connect(
          deviceId === undefined ? undefined : readRequiredString(deviceId, 'deviceId'),
        ),
      ),
    disconnect: () => execute('disconnect', () => headset.disconnect()),
    getDeviceInfo: () => execute('getDeviceInfo', () => headset.getDeviceInfo()),
    getSystemInfo: () => execute('getSystemInfo', () => headset.getSystemInfo()),
    getVersion: () => execute('getVersion', () => headset.getVersion()),
    getBattery: () => execute('getBattery', () => headset.getBattery()),
    getDeviceState: () => execute('getDeviceState', () => headset.getDeviceState()),
    getWorkState: () => execute('getWorkState', () => headset.getWorkState()),
    setOriginalSoundEnabled: enabled =>
      execute('setOriginalSoundEnabled', () =>
        headset.setOriginalSoundEnabled(readBoolean(enabled, 'enabled')),
      ),
    setTranslatedSoundEnabled: enabled =>
      execute('setTranslatedSoundEnabled', () =>
        headset.setTranslatedSoundEnabled(readBoolean(enabled, 'enabled')),
      ),
    getSoundSwitchState: () => execute('getSoundSwitchState', () => headset.getSoundSwitchState()),
    setOriginalSideSoundState: state =>
      execute('setOriginalSideSoundState', () =>
        headset.setOriginalSideSoundState(parseOriginalSideSoundState(state)),
      ),
    getOriginalSideSoundState: () =>
      execute('getOriginalSideSoundState', () => headset.getOriginalSideSoundState()),
    recorder: {
      start: options =>
        execute('startRecorder', () => headset.startRecorder(parseStartOptions(options))),
      pause: options =>
        execute('pauseRecorder', () => headset.pauseRecorder(parsePauseOptions(options))),
      resume: options =>
        execute('resumeRecorder', () => headset.resumeRecorder(parseResumeOptions(options))),
      stop: sessionId =>
        execute('stopRecorder', () =>
          headset.stopRecorder(readRequiredString(sessionId, 'sessionId')),
        ),
    },
    player: {
      start: options =>
        execute('startPlayer', () => headset.startPlayer(parsePlayerOptions(options))),
      feed: options =>
        execute('feedPlayer', () => headset.feedPlayer(parsePlayerFeedOptions(options))),
      stop: options => execute('stopPlayer', () => headset.stopPlayer(parsePlayerOptions(options))),
      stopAll: sessionId =>
        execute('stopAllPlayer', () =>
          headset.stopAllPlayers(readRequiredString(sessionId, 'sessionId')),
        ),
    },
    onData() {},
  })
}

/** Every failure is a part of the answer. */
async function execute<Value>(
  operation: string,
  work: () => Promise<Value>,
): Promise<HeadsetInvokeResult<Value>> {
  try {
    return { ok: true, value: await work() }
  } catch (error) {
    return { ok: false, error: serializeHeadsetError(error, operation) }
  }
}

function sendData(frame: HeadsetDataFrame) {
  const pages = listenersOf('headset.onData')
  if (pages.size === 0) return
  const payload = { ...frame, data: Uint8Array.from(frame.data) }
  for (const page of pages) page.send('headset.onData', payload)
}
