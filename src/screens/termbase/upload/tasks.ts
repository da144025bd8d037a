import { isRecord } from '@/common/is-record'
import type { TermExtractTask } from '../../foundation/api/termbases'

export const isRunning = ({ extractStatus, parseStatus }: TermExtractTask) =>
  extractStatus === 'running' || parseStatus === 'running'

/**
 * The termbase into which a listed task imports: empty when it makes a new one, undefined when the
 * service doesn't say.
 */
export function baseOfTask({ extInfo }: TermExtractTask) {
  const info = readInfo(extInfo)
  return info && `${info.baseId ?? ''}`
}

/** How many terms a task has found. */
export const termsOfTask = ({ ext_info }: TermExtractTask) =>
  Number(readInfo(ext_info)?.termsCount) || 0

function readInfo(text = ''): Record<string, unknown> | undefined {
  try {
    const info: unknown = JSON.parse(text)
    return isRecord(info) ? info : undefined
  } catch {
    return undefined
  }
}
