import { useI18nMessageGlobal } from '../foundation/locales'
import { toast } from '../foundation/toast'

/** Shows the text of a failure, or of its error; without one, the network is to blame. */
export function showFailure(reason?: unknown) {
  const text = reason instanceof Error ? reason.message : reason
  toast.error(text ? `${text}` : useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}
