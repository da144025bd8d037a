/**
 * The one owner of the capture module, which takes up sound for one listener at a time. The module is
 * loaded at its first use: some take seconds to begin.
 */
import { logFolder } from '../log-file'
import { retryDelay, wait } from '../waiting'
import { AudioDeviceManager } from './audio-device-manager'
import { type CaptureModule, type CaptureSource, loadNativeAddon } from './capture-module'

/** "unavailable": there is no module, or it doesn't begin. "held": it doesn't let go of an earlier capture. */
export type CaptureFailure = 'unavailable' | 'busy' | 'refused' | 'held'

export class CaptureError extends Error {
  constructor(
    readonly reason: CaptureFailure,
    message: string,
    /** What the module answered to a start that it refused. */
    readonly code?: number,
  ) {
    super(message)
  }
}

export interface Capture {
  /**
   * Ends this capture and no other; its listener hears nothing from here on. Settles when the module
   * has let go of the sound, and fails when it still hasn't after several tries; again tries again.
   */
  stop(): Promise<void>
  /** The same at once, or not at all: where the module raises an error, the capture goes on. */
  pause(): void
}

/** Between the tries to stop a module that fails to. */
const STOP_PAUSES = [200, 1000, 2000]
const STILL_HELD = '声音采集无法停止'

let addon: CaptureModule | undefined
let isInitialized = false
let current: Capture | undefined
/** The module may still take up the sound of a capture that has ended. */
let isHeld = false
let isRetrying = false

/** Whether there is a module that could capture; says nothing about what the user allows. */
export const isCaptureAvailable = () => loadModule() !== undefined && isInitialized

/** Answers fixed values where the module is missing. */
export function soundDevices() {
  return new AudioDeviceManager(loadModule())
}

/** Calls back with 16-bit mono samples at 16 kHz. Fails with a `CaptureError`, or with the module's own error. */
export function startCapture(source: CaptureSource, onSound: (pcm: Uint8Array) => void): Capture {
  const module = beginModule()
  if (current) throw new CaptureError('busy', '声音正在被其他任务采集')
  if (isHeld && !tryToStop(module)) throw new CaptureError('held', STILL_HELD)

  const capture: Capture = {
    async stop() {
      if (current === capture) current = undefined
      else if (!isHeld) return
      await stopModule(module)
    },
    pause() {
      if (current !== capture) return
      module.stop()
      current = undefined
      restoreDevices(module)
    },
  }
  current = capture
  try {
    const code = module.start(source, pcm => {
      if (current === capture) onSound(pcm instanceof Uint8Array ? pcm : new Uint8Array(pcm))
    })
    console.log('[SoundCapture] startRecord:', code)
    if (code !== 0) throw new CaptureError('refused', `启动录音失败 (code=${code})`, code)
  } catch (error) {
    // It may have opened the microphone all the same.
    capture.stop().catch(error => console.error('[SoundCapture]', error))
    throw error
  }
  return capture
}

/** For the end of the process, which doesn't wait. */
export function releaseCaptureModule() {
  if (!addon || !isInitialized) return
  if (current || isHeld) tryToStop(addon)
  current = undefined
  isHeld = false
  isInitialized = false
  addon.release()
}

function loadModule() {
  try {
    addon ??= loadNativeAddon()
  } catch (error) {
    console.error('[SoundCapture] The capture module is missing:', error)
    return
  }
  if (isInitialized) return addon
  try {
    addon.initialize(logFolder('recorder-logs'))
    isInitialized = true
  } catch (error) {
    // It still knows the devices.
    console.error('[SoundCapture] The capture module does not begin:', error)
  }
  return addon
}

function beginModule() {
  const module = loadModule()
  if (!module || !isInitialized) throw new CaptureError('unavailable', '录音服务未初始化')
  return module
}

function tryToStop(module: CaptureModule) {
  isHeld = true
  try {
    module.stop()
    isHeld = false
  } catch (error) {
    console.warn('[SoundCapture] Stopping the capture failed:', error)
  }
  restoreDevices(module)
  return !isHeld
}

function restoreDevices(module: CaptureModule) {
  try {
    module.restoreDevices()
  } catch (error) {
    console.warn('[SoundCapture] resetDefaultInputOutputDevice failed:', error)
  }
}

async function stopModule(module: CaptureModule) {
  if (tryToStop(module)) return
  for (const pause of STOP_PAUSES) {
    await wait(pause)
    // The next start may have ended it by now.
    if (!isHeld || tryToStop(module)) return
  }
  void goOnStopping(module)
  throw new CaptureError('held', STILL_HELD)
}

/** Whoever asked has been told, but nobody may ask again. */
async function goOnStopping(module: CaptureModule) {
  if (isRetrying) return
  isRetrying = true
  for (let retries = STOP_PAUSES.length - 1; isHeld; retries++) {
    await wait(retryDelay(retries))
    if (isHeld) tryToStop(module)
  }
  isRetrying = false
}
