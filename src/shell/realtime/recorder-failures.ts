/** How the recorder tells what went wrong: with a cause that its pages have a sentence for, where there is one. */
import { messageOf } from '@/common/error-message'
import type { RecorderError, RecorderErrorCause, RecorderResult } from '../bridge/contract'
import { CaptureError, type CaptureFailure } from '../sound-capture'

const CAUSES: Partial<Record<CaptureFailure, RecorderErrorCause>> = {
  unavailable: 'moduleMissing',
  busy: 'soundInUse',
  held: 'soundHeld',
}

export type Failure = Omit<RecorderError, 'code'>

export function failureOf(error: unknown): Failure {
  const message = messageOf(error)
  if (!(error instanceof CaptureError)) return { message, detail: message }
  const cause = CAUSES[error.reason]
  return cause ? { message, cause } : { message, detail: `code=${error.code}` }
}

export const refusal = ({ message, ...failure }: Failure): RecorderResult => ({
  success: false,
  error: message,
  ...failure,
})
