/** What the capture modules of both systems have in common. */
import { interviewSound } from '../interview'
import { meetingSound } from '../meeting'
import { Steering } from '../steering'
import { startSound, stopSound } from './sound'

export interface CaptureSettings {
  /** Operations that raise an error; "load" is the loading of the module. */
  failing: string[]
  /** Milliseconds for which an operation holds up its caller. */
  slow: Record<string, number>
  /** What `startRecord` answers; 0 is success. */
  startCode: number
  /** Permission for the microphone, 0 to 3; 3 is granted. */
  permission: number
  /** What the user answers when asked for the microphone; null leaves the question open. */
  grants: boolean | null
  driverInstalled: boolean
  /** What the installation of the driver answers. */
  installCode: number
  /** The first is the current one. */
  inputDevices: string[]
  outputDevices: string[]
}

const steering = new Steering<CaptureSettings>('capture', {
  failing: [],
  slow: {},
  startCode: 0,
  permission: 3,
  grants: true,
  driverInstalled: true,
  installCode: 200000,
  inputDevices: ['Built-in Microphone', 'Desk Microphone'],
  outputDevices: ['Speakers', 'Headphones'],
})

const WRONG_ARGUMENTS = 100001
const UNKNOWN_DEVICE = 100002

/** Each operation notes its call, takes its time and fails where a test wants it to. */
export function operations<Module extends Record<string, (...args: never[]) => unknown>>(
  create: (settings: () => CaptureSettings) => Module,
): Module {
  const settings = () => steering.settings
  if (settings().failing.includes('load')) throw new Error('The module can not be loaded')
  const module = create(settings)
  const entries = Object.entries(module).map(([name, operation]) => {
    const call = (...args: never[]) => {
      steering.noteCall(name, args)
      const { slow, failing } = settings()
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, slow[name] ?? 0)
      if (failing.includes(name)) throw new Error(`${name} failed`)
      return operation(...args)
    }
    return [name, call]
  })
  return Object.fromEntries(entries)
}

interface Capture {
  recordType: number
  inputDevice: string
  rate: number
  deliver: (pcm: Buffer) => void
}

export function startCapture({ recordType, inputDevice, rate, deliver }: Capture) {
  const { startCode, inputDevices } = steering.settings
  if (![1, 2, 3].includes(recordType) || rate !== 16_000 || typeof deliver !== 'function')
    return WRONG_ARGUMENTS
  const isKnown = ['', 'SYSTEM_INPUT_DEVICE', ...inputDevices].includes(inputDevice)
  if (recordType !== 1 && !isKnown) return UNKNOWN_DEVICE
  if (startCode !== 0) return startCode
  // Only instant answer names no microphone at all; it is there for interviews.
  startSound(inputDevice === '' ? interviewSound : meetingSound, pcm => {
    steering.note('pcm', pcm)
    deliver(pcm)
  })
  return 0
}

export function stopCapture() {
  stopSound()
  return 0
}

export const deviceList = (deviceList: string[]) => ({ code: 0, deviceList })
