// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { getAIAuthToken } from './token'

const errors = vi.hoisted(() => vi.fn())
const sign = vi.hoisted(() => vi.fn())
vi.mock('../toast', () => ({ toast: { error: errors } }))
vi.mock('../request', async original => ({ ...(await original<object>()), request: sign }))

const service = vi.fn()

beforeEach(() => {
  setActivePinia(createPinia())
  localStorage.clear()
  vi.clearAllMocks()
  vi.stubGlobal('fetch', service)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  sign.mockImplementation(async () => ({ code: '000000', data: 'signed' }))
  service.mockImplementation(async () =>
    Response.json({ retcode: '000000', accesstoken: 'new token' }),
  )
})

it.each([
  ['fresh', 5400, 'old token', 0],
  ['old', 5401, 'old token', 1],
  ['at its end', 7200, 'old token', 1],
  ['run out', 7201, 'new token', 1],
  ['of unknown age', Number.NaN, 'new token', 1],
])('yields a token that is %s, and renews it in time', async (_, age, token, renewals) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  localStorage.setItem('ai-platform-auth-token', 'old token')
  localStorage.setItem('ai-platform-auth-token-storage-time', `${Date.now() - age * 1000}`)
  expect(await getAIAuthToken()).toBe(token)
  await vi.waitFor(() => expect(service).toHaveBeenCalledTimes(renewals))
  vi.useRealTimers()
})

it('sends the very text that was signed', async () => {
  await getAIAuthToken()
  const [address, { headers, body }] = service.mock.calls[0]!
  expect(new URL(address).pathname).toBe('/auth/v1/token')
  expect(headers.Authorization).toBe('signed')
  expect(sign.mock.calls[0]![0].data).toEqual({
    timestamp: JSON.parse(body).base.timestamp,
    body,
  })
})

it('does not ask a silent service again and again', async () => {
  vi.useFakeTimers()
  sign.mockImplementation(
    () => new Promise((_, reject) => setTimeout(() => reject(new Error('Timeout')), 10_000)),
  )
  const token = getAIAuthToken()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await token).toBe('')
  expect(sign).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

it('gives up after four attempts, and leaves the message to the request', async () => {
  service.mockImplementation(async () => Response.json({ retcode: '000000', accesstoken: '' }))
  expect(await getAIAuthToken()).toBe('')
  expect(sign).toHaveBeenCalledTimes(4)
  expect(errors).not.toHaveBeenCalled()
  expect(localStorage.getItem('ai-platform-auth-token')).toBeNull()
})
