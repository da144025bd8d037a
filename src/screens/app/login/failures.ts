import { AccountServiceError } from '../../foundation/account'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'

export const codeOf = (failure: unknown) =>
  failure instanceof AccountServiceError ? failure.code : undefined

/** Tells what the account service says about a failure; without its word, the network is to blame. */
export function showLoginFailure(failure: unknown) {
  const told =
    failure instanceof AccountServiceError ? failure.friendlyDesc || failure.desc : undefined
  toast.error(told || useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}
