import { createQueue } from '@/common/queue'
import { holdOwner } from '../../foundation/belongings'
import { TransferError } from '../../foundation/request'
import { announce } from '../saving'
import { type Glossary, isNew, type TermRow } from './terms'
import { TerminologyTranslationError } from './translation-client'

/** A browser sends six requests at once; those that wait behind them run out of time unsent. */
const changes = Array.from({ length: 4 }, createQueue)
const newTerms = createQueue()

/** Ends with the second silence in a row, for all that waits behind: each would wait as long in vain. */
let line = new AbortController()
let silences = 0

const isSilence = (error: unknown) =>
  error instanceof TransferError
    ? error.reason === 'timeout'
    : error instanceof TerminologyTranslationError && error.code === 'TIMEOUT'

function countSilence(error: unknown) {
  silences = isSilence(error) ? silences + 1 : 0
  if (silences < 2) return
  line.abort(error)
  line = new AbortController()
  silences = 0
}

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
      silences = 0
    } catch (error) {
      if (!signal.aborted) countSilence(error)
      if (isSameOwner()) await fail(error)
    }
  }

  const saving = queueOf(row)(run).finally(() => {
    if (row.saving === saving) row.saving = undefined
  })
  row.saving = saving
  announce(baseId, saving)
}
