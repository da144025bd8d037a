import { messageOf } from '@/common/error-message'
import type { AiSimulError } from '../../bridge/contract'

/** A failure as the windows read it; it keeps its own code, message and hope of recovery. */
export function normalizeError(failure: unknown, recoverable = false): AiSimulError {
  const fields: Record<string, unknown> = Object(failure)
  const { code, message } = fields
  return {
    code: typeof code === 'string' ? code : 'unknown',
    message: typeof message === 'string' ? message : messageOf(failure),
    recoverable: recoverable || fields.recoverable === true,
  }
}

export const recoverableError = (code: string, message: string): AiSimulError => ({
  code,
  message,
  recoverable: true,
})

/** The service's word that the session has lasted as long as it may. */
export const DURATION_LIMIT_REACHED = '100002'
