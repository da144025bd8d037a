import { expect, it } from 'vitest'
import { findAccountFault } from './accounts/call'
import { openEnvelope } from './accounts/envelope'
import { readForm } from './business/form'
import { findBusinessFault } from './business/signature'
import type { ServiceRequest } from './http'
import { UsedNonces } from './signature'

const date = 'Mon, 03 Mar 2025 08:09:10 GMT'
const now = Date.parse(date)

interface Vector {
  path?: string
  search?: string
  body: string
  type?: string
  md5: string
  signature: string
}

function arrive(scheme: string, vector: Vector): ServiceRequest {
  const { path = '/p', search = '', body, type = 'application/json', md5, signature } = vector
  return {
    method: 'POST',
    path,
    search,
    query: new URLSearchParams(search),
    body: Buffer.from(body),
    headers: {
      authorization: `${scheme}:${signature}`,
      'content-md5': md5,
      'x-date': date,
      nonce: '0123456789abcdef0123456789abcdef',
      'content-type': type,
      'x-ca-version': '1.1',
    },
  }
}

const parts = (content: string) =>
  [
    '--edge',
    'Content-Disposition: form-data; name="type"\r\n',
    '产品建议',
    '--edge',
    'Content-Disposition: form-data; name="files"; filename="a.png"\r\n',
    content,
    '--edge',
    'Content-Disposition: form-data; name="content"\r\n',
    '第一行\r\n第二行',
    '--edge--\r\n',
  ].join('\r\n')

// The digests and signatures below were computed with other tools.
const business: Record<string, Vector> = {
  'a JSON body': {
    path: '/business/v1/enterprise/info',
    body: '{"text":"你好"}',
    md5: 'S3SY5IOJqTB0OGIAzFTqAw==',
    signature: 'ATeH7a6L00U55liHJvGWhBS3MDE=',
  },
  'line feeds, hashed as CR LF': {
    body: '{\n"a": 1\n}',
    md5: 'lrASvwabtLAU2Xh1gRsExQ==',
    signature: 'JBjJcaeAAnbsyj7DD+sSTGaFh9g=',
  },
  'no body, and parameters after an unsigned query': {
    search: 'from=link&page=2&q=a+b:c',
    body: '',
    md5: '',
    signature: 'Yvqu4axcizo89fU++D+7CisZWHE=',
  },
  'a form, whose texts alone are hashed': {
    body: parts('\x89PNG any bytes'),
    type: 'multipart/form-data; boundary=edge',
    md5: 'GSXraXFXV9CKNXK3QXYInw==',
    signature: 'VlecCetfVEGa0R3lxDHUdXmQNUo=',
  },
}

it.each(Object.entries(business))('accepts the signature of %s', async (_, vector) => {
  const fault = async (changed: Partial<Vector>) => {
    const request = arrive('Quorvix local-business-key-01', { ...vector, ...changed })
    const form = vector.type && (await readForm(request.body, vector.type))
    return findBusinessFault(request, form || undefined, now)
  }
  expect(await fault({})).toBeUndefined()
  expect(await fault({ path: '/q' })).toMatch('does not match')
  expect(await fault({ signature: vector.signature.replace(/^./, 'x') })).toMatch('does not match')
})

it('refuses a body with one changed byte', async () => {
  const vector = business['a JSON body'] as Vector
  const changed = { ...vector, body: vector.body.replace('你', '妳') }
  expect(findBusinessFault(arrive('Quorvix local-business-key-01', changed), undefined, now)).toBe(
    'Content-MD5 does not match',
  )
})

it('refuses an old request and a repeated nonce', () => {
  const request = arrive('Quorvix local-business-key-01', business['a JSON body'] as Vector)
  expect(findBusinessFault(request, undefined, now + 16 * 60_000)).toMatch('too far')
  const nonces = new UsedNonces()
  expect([nonces.use('a'), nonces.use('b'), nonces.use('a')]).toEqual([true, true, false])
})

it('accepts and opens an account envelope, but no changed one', () => {
  const vector = {
    path: '/account/userinfo/query/baseInfo',
    body: '07BHfBXZapT7K629rq0bvVuDix9NYVscMV3kd9s4kJ5GUGMk4G0nSpsjbtm7ddzumgwhRygCg6HorN6G+hbiBS1zmI5jKWslKmC+UZq01peC1/OIuXn0ddr4fTNeJxEwmsgCytlLz3WSdj7Qow0NNd/ZFnUaVWiuVCscenT8T2yfL6GYjn3AD9T3rydHZPJ+2oNuuDIF4OVD5zXmcBueKB7Aeu03YgjS3r0/4gNQQbITEyYMVyIRFU2FpULnsWaWqw/+O3SISec2rtZrCUfxzQ==',
    md5: 'w6ONUxyvWU87uGGDyd4EgQ==',
    signature: 'jT3+ida7kH2Ddx/adZnSjvyIAv0=',
  }
  const fault = (changed: Partial<Vector>) =>
    findAccountFault(
      arrive('account local-account-key-01', { ...vector, ...changed }),
      '/userinfo/query/baseInfo',
      now,
    )
  expect(fault({})).toBeUndefined()
  expect(fault({ body: vector.body.replace('0', '1') })).toBe('Content-MD5 does not match')
  expect(JSON.parse(openEnvelope(vector.body) ?? '')).toMatchObject({
    base: { appid: 'LOCALACC', modelid: 'pc' },
    param: { session: '会话' },
  })
  expect(openEnvelope(vector.body.slice(0, -24))).toBeUndefined()
})
