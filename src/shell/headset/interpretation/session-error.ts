import { serializeHeadsetError } from '@/common/headset-error'
import type { AiSimulError } from '../../bridge/contract'

/** A failure as the windows read it; it keeps its own code, message and hope of recovery. */
export function normalizeError(failure: unknown, recoverable = false): AiSimulError {
  const { code, message, recoverable: mayRecover } = serializeHeadsetError(failure)
  return { code, message, recoverable: recoverable || mayRecover }
}

export const recoverableError = (code: string, message: string): AiSimulError => ({
  code,
  message,
  recoverable: true,
})

/** The service's word that the session has lasted as long as it may. */
export const DURATION_LIMIT_REACHED = '100002'
