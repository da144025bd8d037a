import { messageOf } from '@/common/error-message'
import type { AiSimulError } from '../../bridge/contract'

/** A failure as the windows read it; it keeps its own code, message and hope of recovery. */
export function normalizeError(failure: unknown, recoverable = false): AiSimulError {
  const { code, message, ...own } =
    typeof failure === 'object' && failure !== null ? (failure as Partial<AiSimulError>) : {}
  return {
    code: typeof code === 'string' ? code : 'unknown',
    message: typeof message === 'string' ? message : messageOf(failure),
    recoverable: recoverable || own.recoverable === true,
  }
}

export const recoverableError = (code: string, message: string): AiSimulError => ({
  code,
  message,
  recoverable: true,
})

/** The service's word that the session has lasted as long as it may. */
export const DURATION_LIMIT_REACHED = '100002'
