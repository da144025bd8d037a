import type { RecorderError, RecorderErrorCause } from '@/shell/bridge/contract'
import { useI18nMessageGlobal } from '../foundation/locales'

const TEXTS: Record<RecorderErrorCause, string> = {
  noSource: 'audioSourceAtLeastOne',
  moduleMissing: 'recorderFailure.unavailable',
  driverMissing: 'recorderFailure.driverMissing',
  microphoneForbidden: 'recorderFailure.micDenied',
  soundInUse: 'recorderFailure.inUse',
  soundHeld: 'recorderFailure.notStopped',
  loginRefused: '',
}

/** What the user reads about a failure of the recorder; empty when there is nothing to say. */
export function describeRecorderFailure(error: RecorderError | null) {
  // These two are told in their own way.
  if (!error || error.code === 'NETWORK_ERROR' || error.cause === 'loginRefused') return ''
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const text = (key: string) => globalLocaleMsg(`simultaneousInterpretation.${key}`)
  if (error.cause) return text(TEXTS[error.cause])
  const kind = error.code === 'RECOGNITION_ERROR' ? 'interrupted' : 'failed'
  const detail = error.detail ? ` (${error.detail})` : ''
  return text(`recorderFailure.${kind}`) + detail
}
