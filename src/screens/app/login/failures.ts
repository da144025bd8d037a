import { AccountServiceError } from '../../foundation/account'
import { showFailure } from '../../foundation/failure'

export const codeOf = (failure: unknown) =>
  failure instanceof AccountServiceError ? failure.code : undefined

/** Tells what the account service says about a failure; without its word, the network is to blame. */
export const showLoginFailure = (failure: unknown) =>
  showFailure(failure instanceof AccountServiceError ? failure : undefined)
