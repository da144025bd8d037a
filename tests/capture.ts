/** Steers the stand-in of the capture module in a running application, and tells what it did. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CaptureSettings } from '../native/stand-ins/recorder/capture'
import type { Call } from '../native/stand-ins/steering'
import { speechCloudClient } from '../service/keys'
import type { Service } from '../service/server'
import type { Login } from '../service/speech-cloud/page-client'
import type { RecorderStartOptions } from '../src/shell/bridge/contract'

export function captureOf({ standIns }: { standIns: string }) {
  const read = (name: string) => {
    const file = join(standIns, name)
    return existsSync(file) ? readFileSync(file) : Buffer.alloc(0)
  }
  return {
    /** Takes effect with the module's next call; what isn't named goes back to its default. */
    set(settings: Partial<CaptureSettings>) {
      mkdirSync(standIns, { recursive: true })
      writeFileSync(join(standIns, 'capture.json'), JSON.stringify(settings))
    },
    /** What the application called, oldest first. */
    calls: (): Call[] =>
      read('capture.calls')
        .toString()
        .split('\n')
        .filter(Boolean)
        .map(line => JSON.parse(line)),
    /** All the sound that was captured. */
    sound: () => read('capture.pcm'),
    /** Back to the defaults, with no calls and no sound. */
    reset() {
      for (const name of ['capture.json', 'capture.calls', 'capture.pcm'])
        rmSync(join(standIns, name), { force: true })
    },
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
