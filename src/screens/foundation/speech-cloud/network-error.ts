import { useI18nMessageGlobal } from '../locales'
import { SessionExpiredError } from '../request'
import { toast } from '../toast'

/** The one message for whatever went wrong on the way to the service. */
export function showNetworkError() {
  toast.error(useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}

/** Tells why a request was not answered: an expired login has its own text, the rest is the network. */
export function showRequestFailure(error: unknown) {
  if (error instanceof SessionExpiredError) toast.error(error.message)
  else showNetworkError()
}
