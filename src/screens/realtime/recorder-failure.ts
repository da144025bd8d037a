import type { RecorderError } from '@/shell/bridge/contract'
import { useI18nMessageGlobal } from '../foundation/locales'

const TEXTS: Record<string, string> = {
  NO_SOURCE_SELECTED: 'audioSourceAtLeastOne',
  DRIVER_NOT_INSTALLED: 'recorderFailure.driverMissing',
  MIC_PERMISSION_DENIED: 'recorderFailure.micDenied',
  录音服务未初始化: 'recorderFailure.unavailable',
}

/** Shown in their own way, or not worth a word each: the service may fail on many replies in a row. */
const SILENT = new Set(['NETWORK_ERROR', 'RECOGNITION_ERROR'])

/** What the user reads about a failure of the recorder; empty when there is nothing to say. */
export function describeFailure(error: RecorderError | null) {
  if (!error || SILENT.has(error.code)) return ''
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const known = TEXTS[error.code] ?? TEXTS[error.message]
  if (known) return globalLocaleMsg(`simultaneousInterpretation.${known}`)
  const detail = error.message.replace(/^启动录音失败/, '').replace(/[()]/g, '')
  const text = globalLocaleMsg('simultaneousInterpretation.recorderFailure.failed')
  return detail ? `${text} (${detail.trim()})` : text
}
