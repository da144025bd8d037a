/**
 * Stands in for the package that drives the earbuds, in development and tests. The earbuds are found,
 * connect, and are in a call unless a test says otherwise (settings.ts). Their microphones hear the
 * conversation of `../conversation`; what they heard and played is noted, as packets of 40 bytes, in
 * `headset.heard.*` and `headset.played.*`.
 */
import { EventEmitter } from 'node:events'
import type { HeadsetSdkManager } from '../../../src/shell/headset/earbuds/headset-sdk'
import { Microphones } from './microphones'
import { Players } from './players'
import { type HeadsetSettings, steering } from './settings'
import { steered } from './steered'

/**
 * The one device there is; `connect` refuses any other id.
 */
const DEVICE_ID = 'vessla-buds-1'
const IN_CALL = 4
/** How soon the earbuds notice what a test has changed. */
const WATCH_MILLISECONDS = 50

/**
 * A recording that is cut off becomes `interrupted`, and `readyToResume` once the headset is
 * connected again. It takes a call of `resume` to record again from there, as it does from
 * `paused`.
 */
type RecorderState = 'idle' | 'recording' | 'paused' | 'readyToResume' | 'interrupted'

/**
 * One pair of earbuds as a state machine. `now` holds the settings as of the last look, and the
 * getters derive device, ears, batteries and work state from it. Operations change the state on
 * request, `follow` changes it when a test does, and both report through events.
 */
class Headset extends EventEmitter {
  private now = steering.settings
  private isInitialized = false
  private isConnected = false
  /**
   * How many entries of the settings' `events` have been emitted already.
   */
  private told = 0
  private recorder: { state: RecorderState; sessionId?: string; compressionRatio?: string } = {
    state: 'idle',
  }
  private original = true
  private translated = true
  private sides = { selfOriginalEnabled: true, peerOriginalEnabled: true }
  private readonly players = new Players(stream => this.emit('playerFinished', stream))
  /**
   * Session and compression ratio are read when a frame arrives, so it carries those of the
   * recording under way.
   */
  private readonly microphones = new Microphones(frame => {
    const { sessionId, compressionRatio } = this.recorder
    this.emit('data', { ...frame, sessionId, compressionRatio })
  })
  private readonly watch = setInterval(() => this.follow(steering.settings), WATCH_MILLISECONDS)

  constructor() {
    super()
    // The timer alone must not keep the process running.
    this.watch.unref()
  }

  /**
   * The names are also the paths by which a test slows, hangs or fails an operation. They are
   * arrow functions because `steered` calls them detached from this object.
   */
  readonly operations = {
    initialize: () => {
      this.isInitialized = true
      return this.now.bluetooth
    },
    refresh: () => (this.isReachable ? [this.device] : []),
    // Without an id the one device is meant. Connecting again while connected returns the device
    // and emits nothing.
    connect: (deviceId?: string) => {
      if (!this.isReachable || (deviceId ?? DEVICE_ID) !== DEVICE_ID)
        throw new Error('The headset is out of reach')
      if (!this.isConnected) this.becomeConnected()
      return this.device
    },
    // No error is passed, which tells a wanted disconnection from a lost one in
    // `deviceDisconnected`.
    disconnect: () => this.lose(),
    getDeviceInfo: () => this.whileConnected(this.info),
    getSystemInfo: () => {
      const { model, master } = this.whileConnected(this.info)
      return { model, master }
    },
    getVersion: () => {
      const { firmwareVersion, leftVersion, rightVersion, caseVersion } = this.whileConnected(
        this.info,
      )
      return { firmwareVersion, leftVersion, rightVersion, caseVersion }
    },
    getBattery: () => this.whileConnected(this.batteries),
    getDeviceState: () => this.whileConnected(this.ears),
    getWorkState: () => this.whileConnected(this.workState),
    // Can be asked for without a connection; the details of the device are then left out and the
    // write length is 0.
    getSnapshot: () => ({
      bluetoothState: this.now.bluetooth,
      connectionState: this.isConnected ? 'connected' : 'disconnected',
      ...(this.isConnected && {
        connectedDevice: this.device,
        deviceInfo: this.info,
        workState: this.workState,
      }),
      transportInfo: {
        serviceReady: this.isConnected,
        writeReady: this.isConnected,
        notifyReady: this.isConnected,
        maximumWriteLength: this.isConnected ? 244 : 0,
      },
      recorderState: this.recorder.state,
      ...(this.recorder.sessionId && { activeSessionId: this.recorder.sessionId }),
    }),
    setOriginalSoundEnabled: (enabled: boolean) => {
      // `whileConnected` throws before the assignment, so a refused call leaves the switch as it
      // was.
      this.original = this.whileConnected(enabled)
    },
    setTranslatedSoundEnabled: (enabled: boolean) => {
      this.translated = this.whileConnected(enabled)
    },
    getSoundSwitchState: () =>
      this.whileConnected({ originalEnabled: this.original, translatedEnabled: this.translated }),
    setOriginalSideSoundState: (state: typeof this.sides) => {
      this.sides = this.whileConnected(state)
    },
    getOriginalSideSoundState: () => this.whileConnected(this.sides),
  }

  readonly recording = {
    start: (options: { sessionId: string; mode: string; compressionRatio: string }) => {
      const { sessionId, compressionRatio } = this.whileConnected(options)
      if (this.recorder.state !== 'idle') throw new Error('The recorder is in use')
      // The session is stored before the state changes, because `changeRecorder` puts its id into
      // the event.
      this.recorder = { state: 'idle', sessionId, compressionRatio }
      this.microphones.open(true)
      this.changeRecorder('recording')
    },
    pause: ({ sessionId }: { sessionId: string }) => {
      this.checkRecorder(sessionId, ['recording'])
      // The microphones keep their place in the conversation, and `resume` goes on from there.
      this.microphones.close()
      this.changeRecorder('paused')
    },
    resume: ({ sessionId }: { sessionId: string }) => {
      this.checkRecorder(sessionId, ['paused', 'readyToResume', 'interrupted'])
      this.microphones.open()
      this.changeRecorder('recording')
    },
    // Needs no connection, so an interrupted recording can be ended too. A foreign session is
    // ignored without an error.
    stop: (sessionId: string) => {
      if (sessionId !== this.recorder.sessionId) return
      this.microphones.close()
      // The event has to go out before the recorder is cleared, or it would lack the session id.
      this.changeRecorder('idle')
      this.recorder = { state: 'idle' }
    },
  }

  /**
   * Starting and feeding need a connection; stopping works without one.
   */
  readonly playing = {
    start: (stream: { sessionId: string; audioType: string }) =>
      this.players.start(this.whileConnected(stream)),
    feed: (sound: { sessionId: string; audioType: string; data: Uint8Array }) =>
      this.players.feed(this.whileConnected(sound)),
    stop: (stream: { sessionId: string; audioType: string }) => this.players.stop(stream),
    stopAll: () => this.players.stopAll(),
  }

  /**
   * Ends all timers without emitting an event or changing the connection or recorder state.
   */
  release() {
    clearInterval(this.watch)
    this.microphones.close()
    this.players.stopAll()
  }

  /**
   * Before `initialize` the earbuds count as out of reach, whatever the settings say.
   */
  private get isReachable() {
    return this.isInitialized && this.now.bluetooth === 'poweredOn' && this.now.isInReach
  }

  private get device() {
    return { deviceId: DEVICE_ID, name: this.now.name }
  }

  private get ears() {
    const stateOf = (isIn: boolean) => (isIn ? 'connected' : 'unknown')
    return { leftState: stateOf(this.now.left), rightState: stateOf(this.now.right) }
  }

  private get batteries() {
    const { leftBattery, rightBattery, caseBattery } = this.now
    return { leftBattery, rightBattery, caseBattery }
  }

  /**
   * Serial numbers derive from that of the case: `VB24A0012345` gives `VB24A0012345L` for the left
   * earbud. All parts share one firmware version.
   */
  private get info() {
    const { name, firmwareVersion, caseSerialNumber } = this.now
    return {
      model: name,
      caseSerialNumber,
      leftSerialNumber: `${caseSerialNumber}L`,
      rightSerialNumber: `${caseSerialNumber}R`,
      firmwareVersion,
      leftVersion: firmwareVersion,
      rightVersion: firmwareVersion,
      caseVersion: firmwareVersion,
      master: 'left',
      leftMacAddress: '02:00:5E:10:00:01',
      rightMacAddress: '02:00:5E:10:00:02',
      ...this.ears,
      ...this.batteries,
    }
  }

  private get workState() {
    return { state: this.now.isInMeeting ? IN_CALL : 0, type: 'call' }
  }

  /** Tells what has happened to the earbuds since the last look. */
  private follow(next: HeadsetSettings) {
    const last = this.now
    // The getters read `now`, so the old values must be taken before it is replaced.
    const { ears, batteries, workState, isReachable: wasReachable } = this
    this.now = next
    // Changes before `initialize` go unreported, but `told` stays as it is, so events listed by
    // then are emitted at the first look afterwards.
    if (!this.isInitialized) return
    if (next.bluetooth !== last.bluetooth) this.emit('bluetoothStateChanged', next.bluetooth)
    // A return into reach is only offered, once per return; the connection comes back through
    // `connect`.
    if (this.isConnected && !this.isReachable)
      this.lose(Object.assign(new Error('The connection is lost'), { code: 'connectionLost' }))
    else if (this.isReachable && !wasReachable) this.emit('deviceReconnectAvailable', this.device)

    // With 3 told and 5 listed, the entries at 3 and 4 are emitted. The list must grow at its end:
    // one replaced by another of equal length would emit nothing.
    for (const { event, payload } of next.events.slice(this.told)) this.emit(event, payload)
    this.told = next.events.length
    if (!this.isConnected) return

    if (!isSame(ears, this.ears)) this.emit('deviceInfoChanged', this.ears)
    if (!isSame(batteries, this.batteries)) this.emit('deviceInfoChanged', this.batteries)
    if (workState.state !== this.workState.state) this.emit('workStateChanged', this.workState)
    // Only the change to interrupted counts. When it is over nothing happens until `resume`.
    if (next.isInterrupted && !last.isInterrupted) this.interrupt()
  }

  private becomeConnected() {
    this.isConnected = true
    this.emit('connectionStateChanged', 'connected')
    this.emit('deviceConnected', this.device)
    if (this.recorder.state === 'interrupted') this.changeRecorder('readyToResume')
  }

  /**
   * `isConnected` falls first, so handlers of the events that follow already find the headset
   * disconnected. Does nothing if it was not connected, which avoids reporting a loss twice.
   */
  private lose(error?: Error) {
    if (!this.isConnected) return
    this.isConnected = false
    this.interrupt()
    this.players.stopAll()
    this.emit('connectionStateChanged', 'disconnected')
    this.emit('deviceDisconnected', { deviceId: DEVICE_ID, error })
  }

  /**
   * A paused or idle recorder has nothing to interrupt and keeps its state.
   */
  private interrupt() {
    if (this.recorder.state !== 'recording') return
    this.microphones.close()
    this.changeRecorder('interrupted')
  }

  private changeRecorder(state: RecorderState) {
    this.recorder.state = state
    this.emit('recorderStateChanged', { sessionId: this.recorder.sessionId, state })
  }

  private checkRecorder(sessionId: string, states: RecorderState[]) {
    // Called only for its error: a missing connection is reported before a wrong session or state.
    this.whileConnected(undefined)
    if (sessionId !== this.recorder.sessionId || !states.includes(this.recorder.state))
      throw new Error(`The recorder is ${this.recorder.state}`)
  }

  /**
   * The argument is evaluated before the check, so it must be harmless to compute without a
   * connection.
   */
  private whileConnected<Value>(value: Value) {
    if (this.isConnected) return value
    throw Object.assign(new Error('No headset is connected'), { code: 'notConnected' })
  }
}

/**
 * The getters build a new object at each call, so identity would report a change at every look.
 */
const isSame = (a: object, b: object) => JSON.stringify(a) === JSON.stringify(b)

// Runs on import, so the import itself fails.
if (steering.settings.failing.includes('load')) throw new Error('The package can not be loaded')

/**
 * Each call creates a headset with its own state and timer, which runs until `release`; the
 * settings are shared. `on`, `getCapabilities` and `release` bypass `steered` and answer at once.
 */
export function getBluetoothManager(): HeadsetSdkManager {
  const headset = new Headset()
  return {
    on: (event: string, handler: (...payload: never[]) => void) =>
      headset.on(event, handler as () => void),
    ...steered(headset.operations),
    getCapabilities: () => ({
      platform: process.env.APP_SYSTEM ?? process.platform,
      automaticReconnect: true,
      systemConnectedDeviceLookup: true,
      recorderPauseResume: true,
      opusAudio: true,
    }),
    recorder: steered(headset.recording, 'recorder.'),
    player: steered(headset.playing, 'player.'),
    release: () => headset.release(),
  }
}
