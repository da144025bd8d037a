import { useI18nMessageGlobal } from './locales'
import { TransferError } from './request'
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

export const showFailure = (reason?: unknown) => void toast.error(describeFailure(reason))
