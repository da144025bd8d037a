/*
 * Signs three requests through generateAuthHeaders and compares the whole set of headers with
 * fixed values. The date and the nonce are part of the signed text, so the clock and
 * crypto.randomUUID are pinned before each signing; otherwise the signature would differ from run
 * to run.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { configureRequest, generateAuthHeaders } from './client'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const form = new FormData()
form.append('type', '产品建议')
form.append('files', new Blob(['\x89PNG any bytes']), 'a.png')
// The digest covers 产品建议第一行, CR LF, 第二行: the file is skipped, the texts are joined with nothing
// between them, and the line break is widened.
form.append('content', '第一行\n第二行')

// The digests and signatures were computed with other tools.
it.each([
  [
    'a JSON body',
    { url: '/business/v1/enterprise/info?from=link', data: { text: '你好' } },
    'S3SY5IOJqTB0OGIAzFTqAw==',
    'ATeH7a6L00U55liHJvGWhBS3MDE=',
  ],
  [
    'no body, and parameters after an unsigned query',
    { url: '/p?from=link', params: { page: 2, q: 'a b:c', none: undefined } },
    '',
    'Yvqu4axcizo89fU++D+7CisZWHE=',
  ],
  [
    'a form, whose texts alone are hashed',
    { url: '/p', data: form },
    'GSXraXFXV9CKNXK3QXYInw==',
    'VlecCetfVEGa0R3lxDHUdXmQNUo=',
  ],
])('signs %s', (_, options, md5, signature) => {
  vi.useFakeTimers({ now: Date.parse('2025-03-03T08:09:10Z') })
  vi.spyOn(crypto, 'randomUUID').mockReturnValue('01234567-89ab-cdef-0123-456789abcdef')
  configureRequest({
    baseURL: 'https://localhost',
    auth: {
      magicName: 'Quorvix',
      accessKeyId: 'local-business-key-01',
      accessKeySecret: 'local-business-secret-for-development-001',
    },
    getUserInfo: () => ({ userid: '', session: '', accountType: 'personal' }),
    getRouter: () => undefined,
    getWhiteList: () => [],
    onUnauthorized: () => {},
  })
  // In the second case the signed path is /p and the signed query page=2&q=a+b%3Ac: the query
  // written in the url and the undefined parameter are left out.
  expect(generateAuthHeaders({ ...options, method: 'post' })).toEqual({
    Authorization: `Quorvix local-business-key-01:${signature}`,
    'Content-MD5': md5,
    'x-date': 'Mon, 03 Mar 2025 08:09:10 GMT',
    Nonce: '0123456789abcdef0123456789abcdef',
    'Content-Type':
      'data' in options && options.data === form ? 'multipart/form-data' : 'application/json',
    'X-Ca-Version': '1.1',
  })
})
