import { createQueue } from '@/common/queue'
import { holdOwner } from '../../foundation/belongings'
import { TransferError } from '../../foundation/request'
import { announce } from '../saving'
import { type Glossary, isNew, type TermRow } from './terms'
import { TerminologyTranslationError } from './translation-client'

/** A browser sends six requests at once; those that wait behind them run out of time unsent. */
const changes = Array.from({ length: 4 }, createQueue)
const newTerms = createQueue()

/** Ends when the service falls silent, with all that waits behind: each would wait as long in vain. */
let line = new AbortController()

const isSilence = (error: unknown) =>
  error instanceof TransferError
    ? error.reason === 'timeout'
    : error instanceof TerminologyTranslationError && error.code === 'TIMEOUT'

function queueOf(row: TermRow) {
  if (isNew(row)) return newTerms
  const sum = [...`${row.contentId}`].reduce((sum, sign) => sum + sign.charCodeAt(0), 0)
  return changes[sum % changes.length]!
}

/**
 * Changes a term when its turn has come: after all earlier changes of the same one, and new terms in the
 * order in which they were typed.
 */
export function inTurn(
  { baseId }: Glossary,
  row: TermRow,
  change: () => Promise<void>,
  fail: (error: unknown) => Promise<void>,
) {
  const { signal } = line
  const isSameOwner = holdOwner()

  async function run() {
    if (!isSameOwner()) return
    try {
      signal.throwIfAborted()
      await change()
    } catch (error) {
      if (isSilence(error) && !signal.aborted) {
        line.abort(error)
        line = new AbortController()
      }
      if (isSameOwner()) await fail(error)
    }
  }

  const saving = queueOf(row)(run).finally(() => {
    if (row.saving === saving) row.saving = undefined
  })
  row.saving = saving
  announce(baseId, saving)
}
