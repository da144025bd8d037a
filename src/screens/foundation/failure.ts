import { useI18nMessageGlobal } from './locales'
import { isCanceled, SessionExpiredError, TransferError } from './request'
import { toast } from './toast'

/**
 * A reason, or the text of an error. Without one the network is to blame, also where the error only
 * tells in technical terms that it has failed.
 */
export function describeFailure(reason?: unknown) {
  const text =
    reason instanceof Error ? !(reason instanceof TransferError) && reason.message : reason
  return text ? `${text}` : useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn')
}

/** Says nothing of a cancelled request, for which nobody waits any more. */
export function showFailure(reason?: unknown) {
  if (!isCanceled(reason)) toast.error(describeFailure(reason))
}

/** For requests whose errors are nothing to read, but for a login that has run out. */
export const showRequestFailure = (error: unknown) =>
  showFailure(error instanceof SessionExpiredError || isCanceled(error) ? error : undefined)

/** Tells the user of it: without the network it is no use to begin. */
export function isOffline() {
  if (!navigator.onLine) showFailure()
  return !navigator.onLine
}
