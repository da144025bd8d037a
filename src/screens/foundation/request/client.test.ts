/*
 * Drives the request client with transferText mocked, so that nothing is sent. The client keeps
 * its configuration in module state that cannot be cleared, so the test of the unconfigured client
 * has to run first. The later ones call configureRequest with their own getUserInfo, and check
 * which login reaches the headers and which late outcomes still count.
 */
import { expect, it, vi } from 'vitest'
import { AccountType } from '../login/stored-login'
import { toast } from '../toast'
import { configureRequest, getRequestHeaders, type RequestConfig, request } from './client'
import { TransferError, transferText } from './transfer'

vi.mock(import('./transfer'), async original => ({ ...(await original()), transferText: vi.fn() }))

const config: RequestConfig = {
  baseURL: 'https://localhost',
  auth: { magicName: 'Quorvix', accessKeyId: 'id', accessKeySecret: 'secret' },
  getUserInfo: () => ({ userid: '', session: '', accountType: AccountType.PERSONAL }),
  getRouter: () => undefined,
  getWhiteList: () => [],
  onUnauthorized: vi.fn(),
}

it('raises an error at once before it is configured', () => {
  expect(() => request({ url: '/p' })).toThrow(
    'Request not configured. Call configureRequest() first.',
  )
})

const always = { 'x-platform': 'Web', 'x-language-code': 'zh_CN' }
const login = { 'x-userid': 'u', 'x-session': 's' }

it.each([
  [{ userid: 'u', session: '', accountType: 'ADMIN' }, always],
  [
    { userid: 'u', session: 's', accountType: 'personal' },
    { ...login, 'x-account-type': 'personal', ...always },
  ],
  [
    { userid: 'u', session: 's', accountType: 'MEMBER' },
    { ...login, 'x-account-type': 'MEMBER', 'x-workspace-type': 'enterprise', ...always },
  ],
])('names the login %o in the headers', (user, headers) => {
  configureRequest({ ...config, getUserInfo: () => user })
  expect(getRequestHeaders()).toEqual(headers)
})

// After the title come the owner when the request is sent, the owner when it ends, and whether the
// outcome still reaches the caller. An empty first owner skips the comparison, so '' then 'b'
// passes, while 'a' then '' is cancelled.
it.each([
  ['its user, who may have to log in again', 'a', 'a', true],
  ['whoever has signed in since', '', 'b', true],
  ['nobody after a sign-out', 'a', '', false],
  ['no other user', 'a', 'b', false],
])('brings what comes late to %s', async (_, former, next, isBrought) => {
  const warn = vi
    .spyOn(toast, 'error')
    .mockClear()
    .mockReturnValue({ close: async () => {} })
  let owner = ''
  configureRequest({ ...config, getUserInfo: () => ({ ...config.getUserInfo(), owner }) })
  const ask = (answer: () => string, options?: { forEveryone: boolean }) => {
    owner = former
    // The owner changes inside the transfer, after send has read the former one; any earlier, and
    // both readings would agree.
    vi.mocked(transferText).mockImplementation(async () => {
      owner = next
      return { status: 200, text: answer(), transfer: {} as XMLHttpRequest }
    })
    return request({ url: '/p', ...options }).catch(({ reason }) => reason)
  }
  const reply = { code: '500000' }
  const answer = () => JSON.stringify(reply)
  const fail = () => {
    throw new TransferError('network', '')
  }
  expect(await ask(answer)).toEqual(isBrought ? reply : 'canceled')
  expect(await ask(fail)).toBe(isBrought ? 'network' : 'canceled')
  // Only the network failure raises a toast: a reply with an error code doesn't, nor does a
  // cancelled request.
  expect(warn).toHaveBeenCalledTimes(isBrought ? 1 : 0)
  expect(await ask(answer, { forEveryone: true })).toEqual(reply)
})
