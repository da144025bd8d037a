/*
 * Checks the order and the memory of ratings against a mocked service: what a failure restores,
 * which id a change names, and which text the reasons belong to.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { textTranFeedback } from '../api/records'
import { useRating } from './rating'

vi.mock('../api/records', () => ({ textTranFeedback: vi.fn() }))
vi.mock('../failure', () => ({ showRequestFailure: vi.fn() }))

const send = vi.mocked(textTranFeedback)

function rate(text = () => ({})) {
  // A new store and an emptied mock keep calls of earlier tests out of the counts.
  setActivePinia(createPinia())
  send.mockReset()
  return useRating(text as never)
}

it('goes back to what the service has taken, but not from what was chosen since', async () => {
  const { likeStatus, toggle } = rate()
  send.mockRejectedValue(new Error('The network is down'))
  const first = toggle('like')
  const second = toggle('dislike')
  await first
  // The first failure finds "dislike" on screen, not its own "like", and leaves it; the second
  // finds its own and restores "unset".
  expect(likeStatus.value).toBe('dislike')
  await second
  expect(likeStatus.value).toBe('unset')
})

it('changes a rating whose answer is still on its way', async () => {
  const { toggle } = rate()
  send.mockResolvedValue({ code: '000000', desc: '', data: { feedbackId: 'one' } })
  // The second request waits its turn, so it can name the id that the first one brought.
  await Promise.all([toggle('like'), toggle('dislike')])
  expect(send.mock.calls.map(([sent]) => [sent.feedbackId, sent.feedbackStatus])).toEqual([
    [null, 1],
    ['one', 2],
  ])
})

it('sends the reasons with the text that they are about, though another one has come since', async () => {
  let srcText = 'rated'
  const { likeStatus, show, send: sendReasons, clear, toggle } = rate(() => ({ srcText }))
  send.mockResolvedValue({ code: '000000', desc: '', data: { feedbackId: 'one' } })
  show('dislike')
  srcText = 'next'
  // Begins a new record, so the id "one" from the late reasons stays with the old text and the
  // next rating sends null.
  clear()
  await sendReasons({ feedback: 'wrong' })
  expect(likeStatus.value).toBe('unset')
  await toggle('like')
  expect(send.mock.calls).toMatchObject([
    [{ feedbackId: null, feedbackStatus: 2, srcText: 'rated', feedback: 'wrong' }],
    [{ feedbackId: null, feedbackStatus: 1, srcText: 'next' }],
  ])
})
