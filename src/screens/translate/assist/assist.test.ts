// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useUserStore } from '../../foundation/user-store'
import { installFakeSpeechCloud, service, setReachable } from '../services/fake-speech-cloud'
import { useTextContentStore } from '../services/text-content-store'
import { useTermExplanationStore } from './term-explanation-store'
import { findWordChanges } from './word-changes'

/**
 * Drives the term explanation store through a fake speech cloud and checks what each way of ending
 * leaves behind: the status, the text that had arrived and the number of error toasts. Fake timers
 * stand in for the waiting. The spy is hoisted because the mock factory below, itself moved above
 * the imports, refers to it.
 */
const errors = vi.hoisted(() => vi.fn())
vi.mock('../../foundation/toast', () => ({ toast: { error: errors } }))

const assist = service('aiAssist')

beforeEach(() => {
  vi.useFakeTimers()
  errors.mockClear()
  installFakeSpeechCloud()
  setActivePinia(createPinia())
  // Has to follow setActivePinia, so that the flag lands in the user store of this test's own
  // Pinia.
  useUserStore().isLoggedIn = true
})

/** Starts an explanation of which the first words have come. */
async function begin() {
  const terms = useTermExplanationStore()
  terms.generate('record')
  // Moves the clock by nothing, but lets pending promises run before the reply comes.
  await vi.advanceTimersByTimeAsync(0)
  assist.reply({ t: 'explanation', content: 'First words' })
  return terms
}

// Each row gives the event, the text that stays and the number of toasts. A broken or silent
// connection keeps the words received; a refusal or an unreadable frame clears them and tells the
// user.
it.each<[string, () => unknown, string, number]>([
  ['is cut off', () => assist.drop(), 'First words', 0],
  ['stops', () => vi.advanceTimersByTimeAsync(30_000), 'First words', 0],
  ['ends in a refusal', () => assist.reply({ t: 'ctr', c: '130005', l: true }), '', 1],
  ['can not be read', () => assist.babble(), '', 1],
])('an answer that %s is a failure', async (_, happen, left, messages) => {
  const terms = await begin()
  await happen()
  expect(terms.status).toBe('error')
  expect(terms.markdown).toBe(left)
  expect(errors).toHaveBeenCalledTimes(messages)
  terms.retry()
  expect(terms.isGenerating).toBe(true)
})

it('tells of a service that does not answer, but not of a refused connection', async () => {
  setReachable(false)
  const terms = useTermExplanationStore()
  terms.generate('record')
  assist.drop()
  expect([terms.status, errors.mock.calls.length]).toEqual(['error', 0])
  terms.retry()
  // Nothing answers the retry, so this wait makes the failure a slow one, which is told; the
  // dropped attempt before it added no toast.
  await vi.advanceTimersByTimeAsync(5000)
  expect([terms.status, errors.mock.calls.length]).toEqual(['error', 1])
})

it('ends with the translation that it explains', async () => {
  const terms = await begin()
  // The run watches this flag synchronously, so the explanation is reset before the next line
  // sends its late frame.
  useTextContentStore().isTranslating = true
  assist.reply({ t: 'explanation', content: ' too late' })
  expect([terms.status, terms.markdown]).toEqual(['idle', ''])
})

it('finds changed words in Chinese', () => {
  expect(findWordChanges('今天天气很好', '今天天气非常好')).toEqual([
    { kind: 'equal', text: '今天天气' },
    { kind: 'delete', text: '很' },
    { kind: 'insert', text: '非常' },
    { kind: 'equal', text: '好' },
  ])
})
