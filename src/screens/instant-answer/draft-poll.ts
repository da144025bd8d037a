import { querySessionContext } from './api'

const POLL_INTERVAL = 1000
const MAX_POLL_COUNT = 30

/** The service took longer than anybody would wait. */
export class DraftTimeout extends Error {}

/**
 * Asks for a draft every second until it is ready. A slow answer holds up no question, so the wait is
 * never much longer than half a minute. Fails with what the service says of a text that it can't use.
 */
export function pollDraft(contentId: string, signal: AbortSignal) {
  return new Promise<string>((resolve, reject) => {
    let count = 0
    const rest = new AbortController()
    const timer = setInterval(ask, POLL_INTERVAL)
    const settle = (end: () => void) => {
      clearInterval(timer)
      signal.removeEventListener('abort', abort)
      // Slow questions that nobody waits for any more must not fail before the user's eyes.
      rest.abort()
      end()
    }
    const abort = () => settle(() => reject(signal.reason))
    signal.addEventListener('abort', abort)
    if (signal.aborted) abort()

    async function ask() {
      count += 1
      if (count === MAX_POLL_COUNT) clearInterval(timer)
      try {
        const {
          status,
          draftText = '',
          parseError,
        } = await querySessionContext(contentId, rest.signal)
        if (status === 'PARSED' || status === 'CONFIRMED') settle(() => resolve(draftText))
        else if (status === 'FAILED') settle(() => reject(new Error(parseError || '')))
        else if (count >= MAX_POLL_COUNT) settle(() => reject(new DraftTimeout()))
      } catch (error) {
        settle(() => reject(error))
      }
    }
  })
}
