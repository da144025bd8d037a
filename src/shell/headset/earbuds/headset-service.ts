/** The only way from the application to the earbuds. */

import { createHeadsetError, serializeHeadsetError } from '@/common/headset-error'
import type {
  HeadsetCapabilities,
  HeadsetDataFrame,
  HeadsetEvent,
  HeadsetPlayerFeedOptions,
  HeadsetPlayerOptions,
  HeadsetRecorderPauseOptions,
  HeadsetRecorderResumeOptions,
  HeadsetRecorderStartOptions,
  HeadsetSideSoundState,
  HeadsetSnapshot,
} from '../../bridge/contract'
import { Listeners } from '../../listeners'
import {
  COMMAND_LIMIT,
  type CommandOptions,
  type HeadsetCommandDiagnostic,
  HeadsetCommandQueue,
  withinLimit,
} from './headset-command-queue'
import { createManager, type HeadsetSdk, type HeadsetSdkManager } from './headset-sdk'
import { UnstoppedRecorder } from './unstopped-recorder'

/**
 * A call may answer at once or with a promise. Both settle alike, because the commands return its
 * result from an async function.
 */
type ManagerCall<Result> = (manager: HeadsetSdkManager) => Result | Promise<Result>

/**
 * enqueueMediaCommand takes the field below out and hands the rest to the queue unchanged.
 */
interface MediaOptions<Result> extends CommandOptions<Result> {
  /** Runs also when its owner's lease has ended since it was queued. */
  outlivesLease?: boolean
}

/** Finding and connecting earbuds takes its time. */
const CONNECTION = { limit: 30_000 }

/**
 * attachListeners subscribes to exactly these names, so an event that is missing here never
 * reaches subscribeEvent. 'data' is not among them, as its frames go to listeners of their own.
 */
const EVENTS: HeadsetEvent['event'][] = [
  'bluetoothStateChanged',
  'connectionStateChanged',
  'deviceConnected',
  'deviceReconnectAvailable',
  'deviceDisconnected',
  'deviceInfoChanged',
  'voiceWakeup',
  'deviceKey',
  'workStateChanged',
  'recorderStateChanged',
  'playerStateChanged',
  'playerFinished',
  'droppedFrames',
  'error',
  'log',
]

export class HeadsetService {
  /**
   * Commands wait here for their turn. getCapabilities and getSnapshot go past it and can answer
   * while a command is under way.
   */
  private readonly queue = new HeadsetCommandQueue()
  private readonly events = new Listeners<HeadsetEvent>('[HeadsetService] event listener failed:')
  private readonly data = new Listeners<HeadsetDataFrame>('[HeadsetService] data listener failed:')
  /**
   * The stop goes through enqueueCommand, without a look at the lease, because a retry runs under
   * no owner's name. When it fails and the snapshot shows another active session or none, the
   * failure is swallowed and the id is forgotten. When the snapshot can't be had either, that
   * error passes on and the id stays for the next retry.
   */
  private readonly unstopped = new UnstoppedRecorder(async sessionId => {
    try {
      await this.enqueueCommand('stopRecorder', sdk => sdk.recorder.stop(sessionId))
    } catch (error) {
      // Earbuds that hold no such recording any more refuse to stop it for good.
      if ((await this.getSnapshot()).activeSessionId === sessionId) throw error
    }
  })
  private readonly isSupported: boolean
  /** Pending or done; a failed one is forgotten, so that the next call tries again. */
  private loading: Promise<HeadsetSdkManager> | undefined
  /**
   * Set once and never cleared. From then on getManager refuses every call.
   */
  private releasing: Promise<void> | undefined
  /**
   * Undefined while nobody holds the lease. Media calls must then come without an owner, since a
   * name no longer matches.
   */
  private leaseOwner: string | undefined

  constructor(
    private readonly system: string,
    private readonly loadSdk: () => HeadsetSdk | Promise<HeadsetSdk>,
  ) {
    // On other systems getCapabilities and getSnapshot give fixed answers, while every command
    // fails with notImplemented.
    this.isSupported = system === 'win32' || system === 'darwin'
  }

  subscribeEvent(listener: (event: HeadsetEvent) => void) {
    return this.events.add(listener)
  }

  /** The sound that the earbuds record. */
  subscribeData(listener: (frame: HeadsetDataFrame) => void) {
    return this.data.add(listener)
  }

  subscribeDiagnostic(listener: (diagnostic: HeadsetCommandDiagnostic) => void) {
    return this.queue.diagnostics.add(listener)
  }

  /**
   * While somebody holds the lease, only calls under that name may record, play or switch sound. Raises
   * an error when another one holds it.
   */
  acquireSessionLease(owner: string) {
    // The holder may ask again. Leases are not counted, so a single release ends it however often
    // it was acquired.
    if (this.leaseOwner !== undefined && this.leaseOwner !== owner)
      throw this.conflict('acquireSessionLease')
    this.leaseOwner = owner
  }

  releaseSessionLease(owner: string) {
    // A release under another name does nothing, so a late one from a former holder can't take the
    // lease from its successor.
    if (this.leaseOwner === owner) this.leaseOwner = undefined
  }

  async getCapabilities(): Promise<HeadsetCapabilities> {
    const none = {
      platform: this.system,
      automaticReconnect: false,
      systemConnectedDeviceLookup: false,
      recorderPauseResume: false,
      opusAudio: false,
    }
    if (!this.isSupported) return { available: false, ...none }
    const manager = await this.getManager('getCapabilities')
    // Later spreads win: what the manager reports replaces the defaults, and a feature it leaves
    // out stays false.
    return { available: true, ...none, ...manager.getCapabilities() }
  }

  async getSnapshot(): Promise<HeadsetSnapshot> {
    // Not queued, so it doesn't wait behind a slow command. A first loading of the SDK happens
    // inside the limit too.
    if (this.isSupported)
      return withinLimit('getSnapshot', async () =>
        (await this.getManager('getSnapshot')).getSnapshot(),
      )
    return {
      bluetoothState: 'unsupported',
      connectionState: 'uninitialized',
      transportInfo: {
        serviceReady: false,
        writeReady: false,
        notifyReady: false,
        maximumWriteLength: 0,
      },
      recorderState: 'idle',
    }
  }

  /** Answers the state of Bluetooth. */
  initialize() {
    return this.enqueueCommand('initialize', sdk => sdk.initialize(), CONNECTION)
  }

  async refresh() {
    const devices = await this.enqueueCommand('refresh', sdk => sdk.refresh(), CONNECTION)
    console.info('[HeadsetService] refreshed device list:', {
      count: devices.length,
      devices: devices.map(({ deviceId, name }) => ({ deviceId, name })),
    })
    return devices
  }

  connect(deviceId?: string) {
    return this.enqueueCommand('connect', sdk => sdk.connect(deviceId), CONNECTION)
  }

  disconnect() {
    return this.enqueueCommand('disconnect', sdk => sdk.disconnect())
  }

  getDeviceInfo() {
    return this.enqueueCommand('getDeviceInfo', sdk => sdk.getDeviceInfo())
  }

  getSystemInfo() {
    return this.enqueueCommand('getSystemInfo', sdk => sdk.getSystemInfo())
  }

  getVersion() {
    return this.enqueueCommand('getVersion', sdk => sdk.getVersion())
  }

  getBattery() {
    return this.enqueueCommand('getBattery', sdk => sdk.getBattery())
  }

  getDeviceState() {
    return this.enqueueCommand('getDeviceState', sdk => sdk.getDeviceState())
  }

  getWorkState() {
    return this.enqueueCommand('getWorkState', sdk => sdk.getWorkState())
  }

  setOriginalSoundEnabled(enabled: boolean, owner?: string) {
    return this.enqueueMediaCommand('setOriginalSoundEnabled', owner, sdk =>
      sdk.setOriginalSoundEnabled(enabled),
    )
  }

  setTranslatedSoundEnabled(enabled: boolean, owner?: string) {
    return this.enqueueMediaCommand('setTranslatedSoundEnabled', owner, sdk =>
      sdk.setTranslatedSoundEnabled(enabled),
    )
  }

  getSoundSwitchState() {
    return this.enqueueCommand('getSoundSwitchState', sdk => sdk.getSoundSwitchState())
  }

  setOriginalSideSoundState(state: HeadsetSideSoundState, owner?: string) {
    return this.enqueueMediaCommand('setOriginalSideSoundState', owner, sdk =>
      sdk.setOriginalSideSoundState(state),
    )
  }

  getOriginalSideSoundState() {
    return this.enqueueCommand('getOriginalSideSoundState', sdk => sdk.getOriginalSideSoundState())
  }

  startRecorder(options: HeadsetRecorderStartOptions, owner?: string) {
    // retry calls its stops before it first waits, so they reach the queue ahead of the new start.
    // A call that the lease will refuse doesn't set them off. The promise can be left alone,
    // because retry collects failures instead of rejecting.
    if (owner === this.leaseOwner) void this.unstopped.retry()
    return this.enqueueMediaCommand('startRecorder', owner, sdk => sdk.recorder.start(options), {
      // Its caller has given it up.
      onLate: () => {
        // Keeping the id comes first, as retry stops only what is kept. keep also sets a timer,
        // which retry clears to make the first attempt at once. If that fails, the id is still
        // there for a later one.
        this.unstopped.keep(options.sessionId)
        void this.unstopped.retry()
      },
    })
  }

  pauseRecorder(options: HeadsetRecorderPauseOptions, owner?: string) {
    // The default of 0 is for the request field only. The SDK gets the options as they came,
    // without a pauseReason if the caller gave none.
    const { mode, recordTime, pauseReason = 0 } = options
    return this.enqueueMediaCommand('pauseRecorder', owner, sdk => sdk.recorder.pause(options), {
      request: { mode, recordTime, pauseReason },
    })
  }

  resumeRecorder(options: HeadsetRecorderResumeOptions, owner?: string) {
    const { mode, recordTime } = options
    return this.enqueueMediaCommand('resumeRecorder', owner, sdk => sdk.recorder.resume(options), {
      request: { mode, recordTime },
    })
  }

  /**
   * The owner must still match at the moment of the call; outlivesLease spares only the second
   * check, when the turn comes. A stop that is refused at the call never enters the queue, so its
   * id is not kept for a retry.
   */
  stopRecorder(sessionId: string, owner?: string) {
    return this.enqueueMediaCommand('stopRecorder', owner, sdk => sdk.recorder.stop(sessionId), {
      // A session that ended while the earbuds were slow must not leave the microphones open.
      outlivesLease: true,
      onFailure: () => this.unstopped.keep(sessionId),
    })
  }

  startPlayer(options: HeadsetPlayerOptions, owner?: string) {
    return this.enqueueMediaCommand('startPlayer', owner, sdk => sdk.player.start(options))
  }

  /**
   * The limit grows with the sound: 4000 bytes can last 2000 ms, which are added to COMMAND_LIMIT.
   * The bytes are copied only when the command runs, so the caller must leave them unchanged until
   * then.
   */
  feedPlayer(options: HeadsetPlayerFeedOptions, owner?: string) {
    return this.enqueueMediaCommand(
      'feedPlayer',
      owner,
      sdk => sdk.player.feed({ ...options, data: Uint8Array.from(options.data) }),
      // Some earbuds take sound no faster than they play it.
      { priority: 'feed', limit: COMMAND_LIMIT + durationOf(options.data) },
    )
  }

  stopPlayer(options: HeadsetPlayerOptions, owner?: string) {
    return this.enqueueMediaCommand('stopPlayer', owner, sdk => sdk.player.stop(options))
  }

  stopAllPlayers(sessionId: string, owner?: string) {
    return this.enqueueMediaCommand('stopAllPlayer', owner, sdk => sdk.player.stopAll(sessionId))
  }

  /** For good: every later call that needs the earbuds fails. */
  release() {
    // This goes past the queue: a command that still waits there finds releasing set at its turn
    // and fails. If no load was begun, there is nothing to release. A load under way is awaited
    // first, and its manager is then released.
    this.releasing ??= this.loading
      ? this.loading.then(manager => manager.release())
      : Promise.resolve()
    return this.releasing
  }

  /**
   * For commands that need no lease. The manager is fetched only when the turn comes, so the first
   * command also loads the SDK, and one queued before a release fails after it.
   */
  private enqueueCommand<Result>(
    operation: string,
    call: ManagerCall<Result>,
    options?: CommandOptions<Result>,
  ) {
    const run = async () => call(await this.getManager(operation))
    return this.queue.enqueue<Result>(operation, run, options)
  }

  private async enqueueMediaCommand<Result>(
    operation: string,
    owner: string | undefined,
    call: ManagerCall<Result>,
    { outlivesLease = false, ...options }: MediaOptions<Result> = {},
  ) {
    // Checked before queueing, so a refused call takes no turn. With no lease and no owner both
    // sides are undefined and the call passes; with a lease, a call without an owner is refused.
    // As the method is async, the conflict arrives as a rejection.
    if (owner !== this.leaseOwner) throw this.conflict(operation)
    const run = async () => {
      // The lease can change while the command waits for its turn.
      if (owner !== this.leaseOwner && !outlivesLease) throw this.conflict(operation)
      return call(await this.getManager(operation))
    }
    return this.queue.enqueue<Result>(operation, run, options)
  }

  private conflict(operation: string) {
    // Without a holder, a media call gets here only under a name whose lease has ended or was
    // never taken.
    const message =
      this.leaseOwner === undefined
        ? 'Headset media session lease is no longer active'
        : `Headset media session is owned by ${this.leaseOwner}`
    return createHeadsetError('sessionConflict', message, operation)
  }

  private async getManager(operation: string) {
    // Asked first, so that after a release the answer is the same on every system, whether or not
    // the SDK was ever loaded.
    if (this.releasing)
      throw createHeadsetError('released', 'Bluetooth SDK has been released', operation)
    if (!this.isSupported) {
      const message = `Bluetooth headset SDK is not available on ${this.system}`
      throw createHeadsetError('notImplemented', message, operation)
    }
    // Calls that come during a load share it. If it fails they all get the same error, made with
    // the operation of the call that began it.
    this.loading ??= this.load(operation)
    return this.loading
  }

  private async load(operation: string) {
    try {
      // Not before the caller holds this load, so that a failure at once is forgotten as well.
      await undefined
      const manager = createManager(await this.loadSdk())
      // Listeners are attached before anybody gets the manager, so no event of the first command
      // is missed.
      this.attachListeners(manager)
      return manager
    } catch (error) {
      this.loading = undefined
      // The serialized fields are laid over a real Error, so it can be thrown like any other, with
      // the original kept as its cause.
      throw Object.assign(new Error('', { cause: error }), serializeHeadsetError(error, operation))
    }
  }

  private attachListeners(manager: HeadsetSdkManager) {
    for (const event of EVENTS) {
      manager.on(event, (payload: unknown) =>
        this.events.tell({ event, payload: cleaned(event, payload) } as HeadsetEvent),
      )
    }
    // Frames are passed on as they come, without going through cleaned.
    manager.on('data', (frame: HeadsetDataFrame) => this.data.tell(frame))
  }
}

/** The longest that the sound can last, in milliseconds: 40 bytes make 20 where it is compressed most. */
const durationOf = (sound: Uint8Array) => sound.length / 2

/** Errors lose their fields on the way to a window. */
function cleaned(event: HeadsetEvent['event'], payload: unknown) {
  if (event === 'error') return serializeHeadsetError(payload)
  if (event !== 'deviceDisconnected') return payload
  // Only these two fields are passed on. Without an error the key is left out, not set to
  // undefined.
  const { deviceId, error } = payload as { deviceId: string; error?: unknown }
  return { deviceId, ...(error !== undefined && { error: serializeHeadsetError(error) }) }
}
