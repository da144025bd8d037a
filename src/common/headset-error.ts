import type { BluetoothManagerError } from '@/shell/bridge/contract'
import { messageOf } from './error-message'

/** To be thrown; a window gets it through `serializeHeadsetError`, since errors lose their fields on the way. */
export const createHeadsetError = (
  code: string,
  message: string,
  operation?: string,
  recoverable = false,
): Error & BluetoothManagerError =>
  Object.assign(new Error(message), {
    name: 'BluetoothManagerError' as const,
    code,
    operation,
    recoverable,
  })

/** Any thrown value as a plain record. */
export function serializeHeadsetError(error: unknown, operation?: string): BluetoothManagerError {
  const fields: Record<string, unknown> = Object(error)
  const { nativeCode } = fields
  const named = textOf(fields.operation) ?? operation
  return {
    name: 'BluetoothManagerError',
    code: textOf(fields.code) ?? 'unknown',
    message: textOf(fields.message) ?? messageOf(error),
    recoverable: fields.recoverable === true,
    ...(named !== undefined && { operation: named }),
    ...((typeof nativeCode === 'number' || typeof nativeCode === 'string') && { nativeCode }),
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)
