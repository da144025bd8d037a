// @vitest-environment happy-dom
// @vitest-environment-options {"settings":{"handleDisabledFileLoadingAsSuccess":true}}
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const env = vi.hoisted(() => ({ COLLECTOR_URL: '', COLLECTOR_INTEGRITY: '' }))
vi.mock('@/common/build-env', async importActual => {
  const actual = await importActual<typeof import('@/common/build-env')>()
  return { ...actual, buildEnv: Object.assign(env, { ...actual.buildEnv, ...env }) }
})

const post = vi.hoisted(() => vi.fn())
vi.mock('./request', async importActual => ({ ...(await importActual()), request: post }))

beforeEach(() => {
  vi.resetModules()
  globalThis.MorvCollector = undefined
  post.mockReset().mockResolvedValue({ code: '000000' })
})
afterEach(() => {
  document.head.replaceChildren()
  localStorage.clear()
})

const queued = () => globalThis.MorvCollector?._e?.map(([method]) => method)

it.each([
  ['', undefined],
  ['http://logs.example/', undefined],
  ['https://logs.example/v1/', 'https://logs.example/v1/entry.js?sdk_ver=1.4.0'],
])('with the server %o loads the script %s', async (server, source) => {
  env.COLLECTOR_URL = server
  env.COLLECTOR_INTEGRITY = 'sha384-abc'
  const { configureDesktopCollector } = await import('./analytics')
  await configureDesktopCollector()
  const script = document.querySelector('script')
  expect(script?.src).toBe(source)
  if (script) expect(script.integrity).toBe('sha384-abc')
})

it('keeps the set-up, the user and a bounded number of events for a script that is not there', async () => {
  const { bindCollectorUser, initCollector, onCollectEvent } = await import('./analytics')
  initCollector()
  for (let n = 0; n < 1500; n++) onCollectEvent({ mid: 'B001', id: `event_${n}`, udmap: {} })
  bindCollectorUser('u', { userid: 'u' })
  expect(queued()).toHaveLength(1000)
  expect(queued()?.filter(method => method !== 'onEvent')).toEqual(['init', 'bindUser'])
  expect(globalThis.MorvCollector?._e?.at(-2)?.[1]).toMatchObject([{ id: 'event_1499' }])
})

it.each([
  [undefined, { modes: ['saas', 'board'] }],
  [
    { downloadFrom: 'X', channel: 'baidu' },
    { modes: ['saas', 'board'], downloadFrom: 'X' },
  ],
  [
    { downloadFrom: 'X', channel: 'bing', clickId: 'c' },
    {
      modes: ['saas', 'board', 'attribution'],
      downloadFrom: 'X',
      channel: 'bing',
      extra: { clickId: 'c' },
    },
  ],
])('reports a registration that came through %o', async (channel, fields) => {
  if (channel) localStorage.setItem('convertChannel', JSON.stringify(channel))
  const { trackNewUser } = await import('./conversions')
  trackNewUser('u1')
  expect(post).toHaveBeenCalledOnce()
  expect(post.mock.calls[0]?.[0].data).toEqual({
    userId: 'u1',
    deviceId: '',
    bizId: 'app_LOCALAPP',
    platform: 'Web',
    behavior: 'register',
    ip: '',
    ...fields,
  })
})
