import { expect, it, vi } from 'vitest'
import { AccountType } from '../login/stored-login'
import { configureRequest, getRequestHeaders, type RequestConfig, request } from './client'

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
