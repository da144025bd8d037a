import type { AiSimulError, AiSimulPauseCause } from '@/shell/bridge/contract'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast, untilClosed } from '../../foundation/toast'
import { text } from '../text'
import type { EndedEvent } from './snapshot'

/** The service no longer knows the login. */
export const LOGIN_EXPIRED = '070007'

const texts: Readonly<Record<string, string>> = {
  networkError: 'sessionDialogs.networkReconnectFailed',
  deviceDisconnected: 'sessionDialogs.fullDisconnectTitle',
  singleEarDisconnected: 'sessionDialogs.singleEarDescription',
  sessionDurationLimit: 'sessionDialogs.durationLimitTitle',
  '100002': 'sessionDialogs.durationLimitTitle',
  greetingFailed: 'sessionDialogs.greetingFailed',
  durationLimitUnavailable: 'unavailable',
  '000009': 'sessionDialogs.serverEndTimeout',
  unauthorized: 'sessionDialogs.loginExpired',
}

/** What went wrong, in the user's language. */
export function describeError({ code, recoverable }: AiSimulError) {
  // In the words that take the user from the page, so that both are one message.
  if (code === LOGIN_EXPIRED)
    return useI18nMessageGlobal().globalLocaleMsg('auth.inValidateLoginWarn')
  const other = recoverable ? 'sessionDialogs.recoverableError' : 'sessionDialogs.fatalError'
  return text(texts[code] ?? other)
}

/** The session's dialogs tell of these. */
export const isDisconnection = ({ code }: AiSimulError) =>
  code === 'deviceDisconnected' || code === 'singleEarDisconnected'

/** For an error that no command of the user brought about. */
export function announceError(error: AiSimulError, pauseCause: AiSimulPauseCause | undefined) {
  if (isDisconnection(error)) return
  // The sign-out that follows the end of the session tells of it.
  if (error.code === LOGIN_EXPIRED && !error.recoverable) return
  if (pauseCause === 'serviceError' && error.recoverable) {
    toast.warning(text('sessionDialogs.servicePaused'))
    return
  }
  const isMild = error.recoverable || error.code === 'greetingFailed'
  toast[isMild ? 'warning' : 'error'](describeError(error))
}

/** Whether what was said has been kept. */
export function announceHistory(status?: EndedEvent['historySaveStatus']) {
  if (status === 'complete') toast.success(text('sessionDialogs.historySaved'))
  else if (status === 'partial') toast.error(text('sessionDialogs.historySaveFailed'), untilClosed)
}
