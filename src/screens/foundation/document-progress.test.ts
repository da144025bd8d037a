// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { docTransProgress, docTransSubmit } from './api/documents'
import { useDocumentProgress } from './document-progress'

// Only the two requests are replaced; `shownStatus` stays real, as the expected states depend on
// it.
vi.mock(import('./api/documents'), async load => ({
  ...(await load()),
  docTransProgress: vi.fn(),
  docTransSubmit: vi.fn(),
}))

const PERIOD = 5000
const scope = effectScope()
/**
 * One entry for each request in the order of asking, so that a test can answer them late or out of
 * turn.
 */
const answers: ((status: string) => void)[] = []

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  answers.length = 0
  vi.mocked(docTransProgress).mockImplementation(
    () =>
      new Promise(resolve => {
        answers.push(status =>
          resolve({ code: '000000', data: { a: { status, progress: '50' } } } as never),
        )
      }),
  )
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('believes no answer that is older than what is known of a document', async () => {
  const document = { recordId: 'a', srcLang: 'zh', targetLang: 'en', transStatus: 'running' }
  // Run in a scope because the composable registers its `stop` there, which ends the interval
  // after the test.
  const progress = scope.run(() =>
    useDocumentProgress({
      documents: () => [document],
      period: PERIOD,
      reload: () => {},
      tooOften: '',
    }),
  )!
  const answer = async (place: number, status: string) => {
    answers[place]!(status)
    await vi.advanceTimersByTimeAsync(1)
    return document.transStatus
  }
  progress.follow()
  await vi.advanceTimersByTimeAsync(PERIOD)
  // Request 1 was asked 5000 ms after request 0. Once its answer is in, the one to request 0 is
  // older and changes nothing.
  expect(await answer(1, 'abnormal')).toBe('failed')
  expect(await answer(0, 'running')).toBe('failed')

  // Named outright, since a failed document isn't among the running ones that are asked for by
  // default.
  progress.follow([document])
  vi.mocked(docTransSubmit).mockResolvedValue({ code: '000000', data: [] } as never)
  // Puts the new beginning later than request 2: at the same instant the old answer would still be
  // accepted.
  await vi.advanceTimersByTimeAsync(1)
  await progress.retry(document)
  expect(await answer(2, 'failed')).toBe('running')
  // The interval of the last `follow` goes on and finds the document running again, which makes
  // request 3.
  await vi.advanceTimersByTimeAsync(PERIOD)
  expect(await answer(3, 'success')).toBe('success')
})
