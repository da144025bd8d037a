/** Steers the stand-in of the capture module in a running application, and tells what it did. */
import type { CaptureSettings } from '../native/stand-ins/recorder/capture'
import { speechCloudClient } from '../service/keys'
import type { Service } from '../service/server'
import type { Login } from '../service/speech-cloud/page-client'
import type { RecorderStartOptions } from '../src/shell/bridge/contract'
import { standInOf } from './stand-in'

export function captureOf({ standIns }: { standIns: string }) {
  const { notes, set, calls, forget } = standInOf<CaptureSettings>(standIns, 'capture')
  return {
    /** Takes effect with the module's next call; what isn't named goes back to its default. */
    set,
    calls,
    /** All the sound that was captured. */
    sound: () => notes('pcm'),
    /** Back to the defaults, with no calls and no sound. */
    reset: () => forget('json', 'calls', 'pcm'),
  }
}

/** What a page hands the recorder to have the computer's sound and the microphone interpreted. */
export function startOptions(
  service: Service,
  { userid, session }: Login,
  options: Partial<RecorderStartOptions> = {},
): RecorderStartOptions {
  const { pver, ...client } = speechCloudClient
  return {
    recordType: 3,
    sourceLang: 'en-US',
    targetLang: 'cmn-Hans-CN',
    wsUrl: `${service.origin.replace('https', 'wss')}/interpretation`,
    auth: { ...client, version: pver, uid: userid, session, traceid: 'a'.repeat(32) },
    autoDirection: true,
    ...options,
  }
}
