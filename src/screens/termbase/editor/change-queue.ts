import type { Identifier } from '../../foundation/api/termbases'
import { RefusalError } from '../../foundation/request'

/** A browser sends six requests at once; those that wait behind them run out of time unsent. */
const MOST_SENT = 5

/**
 * Sends the changes of terms: those of one term one after the other, and only a few at once. What
 * changes while the one before is still on its way goes together.
 */
export function createChangeQueue<Change extends object>(
  send: (id: Identifier, change: Change) => Promise<void>,
) {
  const last = new Map<Identifier, Promise<void>>()
  const waiting = new Map<Identifier, { change: Change; end: Promise<void> }>()
  const turns: (() => void)[] = []
  let sent = 0

  async function run(id: Identifier, change: Change) {
    await last.get(id)?.catch(() => {})
    while (sent >= MOST_SENT) await new Promise<void>(resolve => turns.push(resolve))
    waiting.delete(id)
    sent += 1
    try {
      await send(id, change)
    } finally {
      sent -= 1
      turns.shift()?.()
    }
  }

  /** Settles with the changes that are on their way now; false if one of them had no answer. */
  async function whenSent() {
    const results = await Promise.allSettled(last.values())
    return results.every(
      result => result.status === 'fulfilled' || result.reason instanceof RefusalError,
    )
  }

  function add(id: Identifier, change: Change) {
    const next = waiting.get(id)
    if (next) {
      Object.assign(next.change, change)
      return next.end
    }
    const copy = { ...change }
    const end = run(id, copy)
    waiting.set(id, { change: copy, end })
    last.set(id, end)
    const forget = () => last.get(id) === end && last.delete(id)
    end.then(forget, forget)
    return end
  }

  return { add, whenSent }
}
