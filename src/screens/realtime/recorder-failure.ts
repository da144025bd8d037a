import { LOGON_FAILED } from '@/common/speech-cloud-frame'
import type { RecorderError } from '@/shell/bridge/contract'
import { useI18nMessageGlobal } from '../foundation/locales'

const TEXTS: Record<string, string> = {
  NO_SOURCE_SELECTED: 'audioSourceAtLeastOne',
  DRIVER_NOT_INSTALLED: 'recorderFailure.driverMissing',
  MIC_PERMISSION_DENIED: 'recorderFailure.micDenied',
  CAPTURE_NOT_STOPPED: 'recorderFailure.notStopped',
  录音服务未初始化: 'recorderFailure.unavailable',
}

/** The service no longer knows the login: it keeps nothing of what is said from now on. */
export const isLoginRefused = ({ code, message }: RecorderError) =>
  code === 'RECOGNITION_ERROR' && message.endsWith(LOGON_FAILED)

/** What the user reads about a failure of the recorder; empty when there is nothing to say. */
export function describeFailure(error: RecorderError | null) {
  // These two are told in their own way.
  if (!error || error.code === 'NETWORK_ERROR' || isLoginRefused(error)) return ''
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const known = TEXTS[error.code] ?? TEXTS[error.message]
  if (known) return globalLocaleMsg(`simultaneousInterpretation.${known}`)
  const detail = error.message
    .replace(/^(启动录音失败|Recognition error:)/, '')
    .replace(/[()]/g, '')
  const kind = error.code === 'RECOGNITION_ERROR' ? 'interrupted' : 'failed'
  const text = globalLocaleMsg(`simultaneousInterpretation.recorderFailure.${kind}`)
  return detail ? `${text} (${detail.trim()})` : text
}
