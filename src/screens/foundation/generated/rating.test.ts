import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { textTranFeedback } from '../api/records'
import { useRating } from './rating'

vi.mock('../api/records', () => ({ textTranFeedback: vi.fn() }))
vi.mock('../failure', () => ({ showFailure: vi.fn() }))

it('takes a rating back that the service refuses, but not the one that was given since', async () => {
  setActivePinia(createPinia())
  vi.mocked(textTranFeedback).mockRejectedValue(new Error('The network is down'))
  const { likeStatus, toggle, show } = useRating(() => ({}) as never)

  await toggle('like')
  expect(likeStatus.value).toBe('unset')

  const late = toggle('like')
  show('dislike')
  await late
  expect(likeStatus.value).toBe('dislike')
})
