import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { platformClient } from '../service/keys'
import { type Service, startService } from '../service/server'
import type { ParagraphSnapshot, RecorderStartOptions } from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { captureOf } from './capture'

let service: Service
let app: App
let page: Page
let capture: ReturnType<typeof captureOf>
let login: { userid: string; session: string }

beforeAll(async () => {
  service = await startService({ port: 0 })
  app = await launch({ service })
  page = await app.window('main')
  capture = captureOf(app)
  login = app.service.accounts.signIn('13800000001')
})
afterAll(async () => {
  await app.close()
  await service.close()
})

const start = (options: Partial<RecorderStartOptions> = {}) => {
  const { pver, ...client } = platformClient
  return page.evaluate(options => desktopBridge!.recorder.start(options), {
    recordType: 3,
    sourceLang: 'en-US',
    targetLang: 'cmn-Hans-CN',
    wsUrl: `${service.origin.replace('https', 'wss')}/interpretation`,
    auth: {
      ...client,
      version: pver,
      uid: login.userid,
      session: login.session,
      traceid: 'a'.repeat(32),
    },
    autoDirection: true,
    ...options,
  } satisfies RecorderStartOptions)
}

interface Heard {
  events: ({ status: string } | { code: string } | { recordId: string })[]
  paragraphs: ParagraphSnapshot
}

/** What the page has heard of the recorder since the last call of `listen`. */
const heard = () => page.evaluate(() => (window as unknown as { heard: Heard }).heard)

const listen = () =>
  page.evaluate(() => {
    const heard: Heard = { events: [], paragraphs: { source: [], target: [] } }
    const { recorder } = desktopBridge!
    const note = (event: Heard['events'][number]) => heard.events.push(event)
    recorder.onStatusChange(note)
    recorder.onError(note)
    recorder.onRecordIdAssigned(note)
    recorder.onParagraphsUpdate(paragraphs => Object.assign(heard, { paragraphs }))
    Object.assign(window, { heard })
  })

const stop = () => page.evaluate(() => desktopBridge!.recorder.stop())
const until = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000, interval: 50 })

it('captions a meeting while it goes on, and leaves its record complete', async () => {
  await listen()
  expect(await start()).toEqual({ success: true })
  await until(async () => {
    const { source, target } = (await heard()).paragraphs
    expect(source[0]?.finalText).toContain('Good morning, everyone')
    expect(target[0]?.finalText).toContain('大家早上好')
  })
  await stop()

  const [record] = app.service.interpretation.records()
  expect((await heard()).events).toEqual([
    { status: 'recording' },
    { recordId: record!.id },
    { status: 'idle' },
  ])
  expect(record!.isComplete).toBe(true)
  expect(record!.sound.equals(capture.sound())).toBe(true)
  expect(app.service.interpretation.refusals()).toEqual([])
})
