// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useUserStore } from '../../foundation/user-store'
import { openOutterLink } from './outer-link'

const request = vi.hoisted(() => vi.fn())
vi.mock('../../foundation/request', async original => ({
  ...(await original<object>()),
  request,
}))

it.each([
  ['signed in', 'first', 'https://a.b/login?token=t-1&location=https://a.b/start'],
  ['without the login of somebody who has left meanwhile', 'next', 'https://a.b/start'],
])('opens another service once for a double click, %s', async (_, session, address) => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const user = useUserStore()
  user.$patch({ isLoggedIn: true, session: 'first' })
  request.mockImplementation(async () => {
    user.session = session
    return { code: '000000', data: 't-1' }
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const opened = { location: { href: '' } }
  const open = vi.spyOn(window, 'open').mockReturnValue(opened as Window)
  for (let click = 0; click < 2; click++)
    await openOutterLink('https://a.b/login?token=LOGIN_TOKEN&location=https://a.b/start')
  expect(opened.location.href).toBe(address)
  expect(open).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(500)
  vi.useRealTimers()
  vi.restoreAllMocks()
})
