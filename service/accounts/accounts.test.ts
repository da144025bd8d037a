/*
 * Tests signing in, registration, passwords and sessions through the requests a client would send
 * to a running service. Each test gets its own service and its own temporary data folder, held in
 * variables that the helpers share. What a person would read on a phone comes from the service's
 * control object, which also shortens waits and ends codes early. The helpers go through whole
 * exchanges, since a later request needs the msgid, key or rcode from an earlier reply.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type Service, startService } from '../server'
import { encipherPassword, testClient } from '../test-client'
import { SEED_PASSWORD } from './seeds'

let service: Service
let client: ReturnType<typeof testClient>
let data: string

beforeEach(async () => {
  data = mkdtempSync(join(tmpdir(), 'service-'))
  service = await startService({ port: 0, data })
  client = testClient(service)
})
// Closes whichever service the variable holds by now, which may be one that the test itself
// started. The folder goes only after that, when nothing writes to it any more.
afterEach(async () => {
  await service.close()
  rmSync(data, { recursive: true })
})

const phone = '13911112222'
const asked = { ccode: '86', phone, expire: 300 }

type Login = { userid: string; session: string; isnew: number }

async function signInByCode(devid?: string, modelid = 'pc') {
  // Several sign-ins in one test follow each other at once. With the usual wait the second code
  // would be refused, and there would be no msgid to go on with.
  service.control.accounts.resendAfter(0)
  const { data } = await client.account('/login/phone/sendMsgCode', asked)
  const mcode = service.control.accounts.code(phone)
  const { msgid } = data as { msgid: string }
  const param = { phone, mcode, msgid, expire: 2592000 }
  const reply = await client.account('/login/phone/checkCode', param, modelid, devid)
  return reply.data as Login
}

/**
 * Fetches a new key for each attempt and returns the parameters as well, so that a test can send
 * the very same request again.
 */
async function signInByPassword(loginid: string, password: string) {
  const { data } = await client.account('/login/account/getPuKey', {})
  const { pukey, rcode } = data as { pukey: string; rcode: string }
  const enciphered = encipherPassword(password, pukey)
  const param = { loginid, ccode: '86', password: enciphered, type: 1, expire: 2592000, rcode }
  return { param, reply: await client.account('/login/account/byPwd', param) }
}

it('gives an unknown number an account at its first code, and keeps the session', async () => {
  const first = await signInByCode()
  expect(first).toMatchObject({ phone, ccode: '86', isnew: 1 })
  expect((await signInByCode()).isnew).toBe(0)

  const { session } = await signInByCode()
  // The second service gets the same folder, so it can know the session only from what the first
  // one stored.
  await service.close()
  service = await startService({ port: 0, data })
  client = testClient(service)
  const info = await client.account('/userinfo/query/baseInfo', { session })
  expect(info).toMatchObject({ code: '000000', data: { phone, userid: first.userid } })
})

it('refuses wrong, old and too many codes', async () => {
  const sent = await client.account('/login/phone/sendMsgCode', asked)
  expect(await client.account('/login/phone/sendMsgCode', asked)).toMatchObject({ code: '210102' })
  const { msgid } = sent.data as { msgid: string }
  const right = service.control.accounts.code(phone)
  // The code is random and may itself be 000000, so the wrong one is chosen to differ from it.
  const wrong = right === '000000' ? '000001' : '000000'
  const check = async (mcode: string) =>
    (await client.account('/login/phone/checkCode', { phone, mcode, msgid, expire: 1 })).code
  // Five wrong tries are each answered as wrong. The limit is looked at before the code is
  // compared, so even the right code then counts as expired.
  for (let tries = 0; tries < 5; tries++) expect(await check(wrong)).toBe('210105')
  expect(await check(right)).toBe('210106')

  service.control.accounts.resendAfter(0)
  await client.account('/login/phone/sendMsgCode', asked)
  service.control.accounts.expireCode(phone)
  // The code is the right one and "default" stands for the last message, which leaves the expiry
  // as the reason for the refusal.
  const late = { phone, mcode: service.control.accounts.code(phone), msgid: 'default', expire: 1 }
  expect((await client.account('/login/phone/checkCode', late)).code).toBe('210106')
})

it('signs in by password, once per key', async () => {
  const { param, reply } = await signInByPassword('13800000001', SEED_PASSWORD)
  expect(reply).toMatchObject({ code: '000000', data: { userid: 'seed13800000001' } })
  // The same parameters succeeded a line earlier: the password is right, but its rcode has been
  // used. The next two cases tell an unknown number (220203) from a wrong password (220204).
  expect((await client.account('/login/account/byPwd', param)).code).toBe('220202')
  expect((await signInByPassword('13800000009', 'x')).reply.code).toBe('220203')
  expect((await signInByPassword('13800000001', 'x')).reply.code).toBe('220204')
})

it('registers with a password, and takes a new one for a forgotten one', async () => {
  // Both paths take the same two steps and end with a key and an rcode. The wait between codes
  // counts for each purpose, so the recovery code can follow the registration code at once.
  const withCode = async (path: string) => {
    const sent = await client.account(`${path}/sendMsgCode`, asked)
    const { msgid } = sent.data as { msgid: string }
    const mcode = service.control.accounts.code(phone)
    const checked = await client.account(`${path}/checkCode`, { phone, mcode, msgid })
    return checked.data as { pukey: string; rcode: string }
  }
  const first = await withCode('/register/phone')
  const password = encipherPassword('first one', first.pukey)
  const registered = { phone, rcode: first.rcode, password }
  const submitted = await client.account('/register/phone/submit', registered)
  expect(submitted.data).toEqual({ session: expect.any(String), userid: expect.any(String) })
  expect((await client.account('/register/phone/sendMsgCode', asked)).code).toBe('110101')

  const { pukey, rcode } = await withCode('/userinfo/findPwdV2')
  // A password outside ASCII shows that the characters survive enciphering and hashing.
  const changed = { rcode, password: encipherPassword('第二个', pukey) }
  expect((await client.account('/userinfo/findPwdV2/submitPwd', changed)).code).toBe('000000')
  expect((await signInByPassword(phone, 'first one')).reply.code).toBe('220204')
  expect((await signInByPassword(phone, '第二个')).reply.code).toBe('000000')
})

it('lets the second computer sign the first one out', async () => {
  const old = await signInByCode('a'.repeat(32))
  await signInByCode('web', 'Web')
  const { userid, session } = await signInByCode('b'.repeat(32))
  const listed = await client.account('/session/query/devList', { userid, session })
  // Signing in on a second computer displaces nobody by itself: all three sessions are still
  // listed, and "current" marks the one that asks.
  expect(listed.data).toEqual([
    { current: false, modelid: 'pc', deviceid: 'a'.repeat(32) },
    { current: false, modelid: 'Web', deviceid: 'web' },
    { current: true, modelid: 'pc', deviceid: 'b'.repeat(32) },
  ])
  const offline = { session, deviceid: 'a'.repeat(32) }
  expect((await client.account('/session/offline', offline)).code).toBe('000000')

  // The displaced session gets a code of its own from each side, 020002 from the account service
  // and 999997 from the business service. It can't sign out any more either, while the second
  // computer can.
  const info = await client.account('/userinfo/query/baseInfo', { session: old.session })
  expect(info.code).toBe('020002')
  expect((await client.business('/business/v1/enterprise/info', {}, old)).code).toBe('999997')
  expect((await client.account('/logout/exit', old)).code).toBe('410101')
  expect((await client.account('/logout/exit', { userid, session })).code).toBe('000000')
})
