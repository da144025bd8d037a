import { readFileSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { fileBytes } from './files'
import { type Service, startService } from './server'
import { testClient } from './test-client'

let service: Service
let client: ReturnType<typeof testClient>

beforeAll(async () => {
  service = await startService({ port: 0 })
  client = testClient(service)
})
afterEach(() => service.control.reset())
afterAll(() => service.close())

const path = '/business/v1/version/check'
const body = { version: '1.0.11', platform: 'windows' }
const check = () => client.business(path, body)

it('answers what a test orders, once, and shows what arrived', async () => {
  service.control.next(path, { code: '999997', desc: 'late' })
  expect(await check()).toMatchObject({ code: '999997', desc: 'late' })
  expect((await check()).code).toBe('000000')
  expect(service.control.requests(path).map(request => request.data)).toEqual([body, body])

  service.control.next('/account/login/account/getPuKey', { code: '220201' }, Infinity)
  for (const _ of [1, 2]) {
    expect((await client.account('/login/account/getPuKey', {})).code).toBe('220201')
  }
})

it('drops, delays and keeps silent as ordered', async () => {
  service.control.next(path, { drop: 'before' })
  await expect(check()).rejects.toThrow()
  service.control.next(path, { status: 503 })
  expect((await check()).code).toBe('503')

  service.control.next(path, { delay: 80 })
  const begun = Date.now()
  await check()
  expect(Date.now() - begun).toBeGreaterThanOrEqual(79)

  service.control.next(path, { silent: true })
  const outcome = Promise.race([
    check(),
    new Promise(resolve => setTimeout(resolve, 80, 'silence')),
  ])
  expect(await outcome).toBe('silence')
})

it('lets pages of another origin call it', async () => {
  const headers = { Origin: 'app://suite', 'Access-Control-Request-Headers': 'x-session' }
  const reply = await client.send(path, { method: 'OPTIONS', headers })
  expect(reply.headers).toMatchObject({
    'access-control-allow-origin': 'app://suite',
    'access-control-allow-headers': expect.stringContaining('x-session'),
  })
})

it('serves files of any size, behind redirects, whole or broken off', async () => {
  const whole = await client.send('/files/bytes/200000/setup.exe')
  expect(whole.headers['content-length']).toBe('200000')
  expect(whole.body.equals(fileBytes('setup.exe', 0, 200_000))).toBe(true)
  expect(whole.body.subarray(65_536, 65_539)).toEqual(Buffer.from([25, 26, 27]))

  const unknown = await client.send('/files/bytes/1000?length=no')
  expect([unknown.headers['content-length'], unknown.body.length]).toEqual([undefined, 1000])
  await expect(client.send('/files/bytes/1000?cut=10')).rejects.toThrow()

  let address = '/files/redirect/5?to=/files/bytes/3'
  let redirects = 0
  for (;;) {
    const { status, headers, body } = await client.send(address)
    if (status === 200) {
      expect([redirects, body.length]).toEqual([5, 3])
      break
    }
    redirects += 1
    address = String(headers.location).slice(service.origin.length)
  }
})

it('refuses a socket that nothing answers, or as ordered', async () => {
  const open = (socketPath: string) =>
    new Promise((resolve, reject) => {
      const ca = readFileSync(service.certificate.path)
      const socket = new WebSocket(service.origin.replace('https', 'wss') + socketPath, { ca })
      socket.on('open', () => resolve('open'))
      socket.on('error', reject)
    })
  await expect(open('/nowhere')).rejects.toThrow('404')
  service.control.next('/nowhere', { status: 503 })
  await expect(open('/nowhere')).rejects.toThrow('503')
})
