import type { HeadsetService } from '../headset-service'

/** The name under which a session holds the headset's recorder and players. */
export const LEASE_OWNER = 'ai-simultaneous-interpretation'

/** What a session needs of the headset. */
export type SessionHeadset = Pick<
  HeadsetService,
  | 'getCapabilities'
  | 'getSnapshot'
  | 'getDeviceInfo'
  | 'getDeviceState'
  | 'getWorkState'
  | 'setOriginalSoundEnabled'
  | 'setTranslatedSoundEnabled'
  | 'setOriginalSideSoundState'
  | 'startRecorder'
  | 'pauseRecorder'
  | 'resumeRecorder'
  | 'stopRecorder'
  | 'startPlayer'
  | 'feedPlayer'
  | 'stopPlayer'
  | 'acquireSessionLease'
  | 'releaseSessionLease'
  | 'subscribeEvent'
  | 'subscribeData'
  | 'subscribeDiagnostic'
>
