import { createQueue } from '@/common/queue'
import type { Glossary } from '../../foundation/api/termbases'
import { holdOwner } from '../../foundation/belongings'
import { TransferError } from '../../foundation/request'
import { announce } from '../saving'
import { isNew, type TermRow } from './terms'
import { TerminologyTranslationError } from './translation-client'

/** A browser sends six requests at once; those that wait behind them run out of time unsent. */
const changes = Array.from({ length: 4 }, createQueue)
const newTerms = createQueue()
let next = 0

/** Once the service is silent twice in a row, what waits behind isn't sent: it would wait in vain. */
let line = { silences: 0 }

const isSilence = (error: unknown) =>
  error instanceof TransferError
    ? error.reason === 'timeout'
    : error instanceof TerminologyTranslationError && error.code === 'TIMEOUT'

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
  const ownLine = line
  const earlier = row.saving
  const isSameOwner = holdOwner()

  async function run() {
    await earlier
    if (!isSameOwner()) return
    try {
      if (ownLine.silences > 1) throw new TransferError('timeout', '')
      await change()
      ownLine.silences = 0
    } catch (error) {
      ownLine.silences = isSilence(error) ? ownLine.silences + 1 : 0
      if (ownLine.silences > 1) line = { silences: 0 }
      if (isSameOwner()) await fail(error)
    }
  }

  const queue = isNew(row) ? newTerms : changes[next++ % changes.length]!
  const saving = queue(run).finally(() => {
    if (row.saving === saving) row.saving = undefined
  })
  row.saving = saving
  announce(baseId, saving)
}
