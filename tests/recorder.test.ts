import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Service, startService } from '../service/server'
import type { Login } from '../service/speech-cloud/page-client'
import type { ParagraphSnapshot, RecorderStartOptions } from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { captureOf, startOptions } from './capture'
import { until } from './until'

let service: Service
let app: App
let page: Page
let capture: ReturnType<typeof captureOf>
let login: Login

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

beforeEach(async () => {
  await page.evaluate(() => desktopBridge!.recorder.stop())
  capture.reset()
  service.control.reset()
  await page.reload()
  await listen()
})

const start = (options?: Partial<RecorderStartOptions>) =>
  page.evaluate(
    options => desktopBridge!.recorder.start(options),
    startOptions(service, login, options),
  )

type Command = 'pause' | 'resume' | [name: 'switchLanguage' | 'switchAudioSource', value: object]

/** Sends messages to the recorder, one right after the other. */
const call = (...commands: Command[]) =>
  page.evaluate(commands => {
    const recorder = desktopBridge!.recorder as unknown as Record<string, (value?: object) => void>
    for (const command of commands) {
      const [name, value] = typeof command === 'string' ? [command] : command
      recorder[name]!(value)
    }
  }, commands)

const recordsOf = () => service.control.interpretation.records()

function onlyRecord() {
  const records = recordsOf()
  expect(records).toHaveLength(1)
  return records[0]!
}

/** Waits until another half second of sound has reached the service. */
async function hearMore() {
  const length = () => recordsOf().at(-1)?.sound.length ?? 0
  const before = length()
  await until(() => expect(length()).toBeGreaterThan(before + 16_000))
}

function expectWhole({ isComplete, sound }: ReturnType<typeof onlyRecord>) {
  expect(isComplete).toBe(true)
  expect(sound.length).toBe(capture.sound().length)
  expect(sound.equals(capture.sound())).toBe(true)
  expect(service.control.interpretation.refusals()).toEqual([])
}

interface Heard {
  events: ({ status: string } | { code: string } | { recordId: string } | { saved: string })[]
  paragraphs: ParagraphSnapshot
}

/** What the page has heard of the recorder in this test. */
const heard = () => page.evaluate(() => (window as unknown as { heard: Heard }).heard)

const listen = () =>
  page.evaluate(() => {
    const heard: Heard = { events: [], paragraphs: { source: [], target: [] } }
    const { recorder } = desktopBridge!
    const note = (event: Heard['events'][number]) => heard.events.push(event)
    recorder.onStatusChange(note)
    recorder.onError(note)
    recorder.onRecordIdAssigned(note)
    recorder.onRecordSaved(({ recordId }) => note({ saved: recordId }))
    recorder.onParagraphsUpdate(({ source, target }) => {
      const { paragraphs } = heard
      paragraphs.source.splice(source.from, Infinity, ...source.paragraphs)
      paragraphs.target.splice(target.from, Infinity, ...target.paragraphs)
    })
    Object.assign(window, { heard })
  })

const statuses = async () =>
  (await heard()).events.flatMap(event => ('status' in event ? [event.status] : []))

const stop = () => page.evaluate(() => desktopBridge!.recorder.stop())

it('captions a meeting while it goes on, and leaves its record complete', async () => {
  expect(await start()).toEqual({ success: true })
  await until(async () => {
    const { source, target } = (await heard()).paragraphs
    expect(source[0]?.finalText).toContain('Good morning, everyone')
    expect(target[0]?.finalText).toContain('大家早上好')
  })
  await stop()

  const record = onlyRecord()
  expect((await heard()).events).toEqual([
    { status: 'recording' },
    { recordId: record.id },
    { status: 'idle' },
    { saved: record.id },
  ])
  expectWhole(record)
  // The service has said more since the end, which is not for the next meeting's captions.
  expect(await page.evaluate(() => desktopBridge!.recorder.getParagraphs())).toEqual({
    source: [],
    target: [],
  })
})

it.each<[what: string, change: () => Promise<unknown>]>([
  ['a pause', () => call('pause').then(() => call('resume'))],
  ['two quick presses on pause, twice', () => call('pause', 'resume', 'pause', 'resume')],
  [
    'another language',
    () => call(['switchLanguage', { sourceLang: 'en-US', targetLang: 'ja-JP' }]),
  ],
  [
    'another language, a pause and another source at once',
    () =>
      call(['switchLanguage', { sourceLang: 'en-US', targetLang: 'ja-JP' }], 'pause', 'resume', [
        'switchAudioSource',
        { recordType: 1 },
      ]),
  ],
])('loses no sound through %s', async (_, change) => {
  await start()
  await hearMore()
  await change()
  await hearMore()
  await stop()
  expectWhole(onlyRecord())
  expect((await statuses()).at(-1)).toBe('idle')
})

it('tells of a pause at once, however long the service takes for what came before', async () => {
  await start()
  await hearMore()
  const release = service.control.hold('/interpretation')
  await call(['switchLanguage', { sourceLang: 'en-US', targetLang: 'ja-JP' }], 'pause')
  await until(async () => expect(await statuses()).toEqual(['recording', 'paused']))
  expect(service.control.sockets('/interpretation')).toHaveLength(1)
  release()
  await call('resume')
  await hearMore()
  await stop()
  expectWhole(onlyRecord())
})

it('has what was said before a pause interpreted in its languages, however late the service gets it', async () => {
  const release = service.control.hold('/interpretation')
  await start()
  await until(() => expect(capture.sound().length).toBeGreaterThan(64_000))
  await call('pause', ['switchLanguage', { sourceLang: 'en-US', targetLang: 'ja-JP' }])
  release()
  await until(async () => {
    const { target } = (await heard()).paragraphs
    expect(target).toMatchObject([{ lang: 'cmn-Hans-CN' }])
  })
})

it('goes on with the same record when a line breaks that had died before, and loses no more than a moment', async () => {
  await start()
  await hearMore()
  const line = service.control.sockets('/interpretation').at(-1)!
  line.stall()
  const missing = () => capture.sound().length - onlyRecord().sound.length
  await until(() => expect(missing()).toBeGreaterThan(64_000))
  const { length } = onlyRecord().sound
  line.drop()
  await until(() => expect(service.control.sockets('/interpretation')).toHaveLength(2))
  await hearMore()
  await stop()
  const { sound } = onlyRecord()
  expect(sound.indexOf(capture.sound().subarray(0, length))).toBe(0)
  // The moment at which it died may be there twice, or be lost on its way.
  expect(sound.includes(capture.sound().subarray(length + 16_000))).toBe(true)
  expect(await statuses()).toEqual(['recording', 'idle'])
})

it('completes the record when the connection is cut during its last words', async () => {
  await start()
  await hearMore()
  const stopped = stop()
  await until(() => {
    expect(capture.calls().at(-1)?.operation).toBe('stopRecord')
    expect(recordsOf()[0]!.sound.length).toBe(capture.sound().length)
  })
  service.control.sockets('/interpretation').at(-1)!.drop()
  await stopped
  const { isComplete, sound } = onlyRecord()
  expect(isComplete).toBe(true)
  expect(sound.indexOf(capture.sound())).toBe(0)
})

it.each([
  ['a stop', 'stop', ['recording', 'idle', 'recording', 'idle']],
  ['a pause', 'pause', ['recording', 'paused', 'idle', 'recording', 'idle']],
] as const)('starts a new record right after %s', async (_, end, expected) => {
  await start()
  await hearMore()
  const [, second] = await page.evaluate(
    ({ options, end }) => {
      const { recorder } = desktopBridge!
      return Promise.all([recorder[end](), recorder.start(options)])
    },
    { options: startOptions(service, login), end },
  )
  expect(second).toEqual({ success: true })
  await until(() => expect(recordsOf()).toHaveLength(2))
  await until(() => expect(recordsOf()[1]!.sound.length).toBeGreaterThan(20_000))
  await stop()
  const records = recordsOf()
  expect(records.map(({ isComplete }) => isComplete)).toEqual([true, true])
  expect(Buffer.concat(records.map(({ sound }) => sound)).equals(capture.sound())).toBe(true)
  expect(await statuses()).toEqual(expected)
})

it.each([
  ['refuses', { startCode: 7 }, '启动录音失败 (code=7)'],
  ['fails', { failing: ['startRecord'] }, 'startRecord failed'],
])('says so when the capture %s to start, and starts the next time', async (_, settings, error) => {
  capture.set(settings)
  expect(await start()).toMatchObject({ success: false, error })
  expect((await heard()).events).toMatchObject([{ code: 'START_FAILED', message: error }])
  expect(capture.calls().at(-1)?.operation).toBe('stopRecord')

  capture.set({})
  expect(await start()).toEqual({ success: true })
})

it('asks for the microphone only where it is captured', async () => {
  capture.set({ permission: 0 })
  expect(await start()).toMatchObject({ success: false, error: 'MIC_PERMISSION_DENIED' })
  expect(await start({ recordType: 1 })).toEqual({ success: true })
  expect(await start({ recordType: 1 })).toEqual({ success: false, error: '已在录音中' })
  await call(['switchAudioSource', { recordType: 3 }])
  await until(async () =>
    expect((await heard()).events).toContainEqual({
      code: 'MIC_PERMISSION_DENIED',
      message: 'MIC_PERMISSION_DENIED',
      cause: 'microphoneForbidden',
    }),
  )
  await hearMore()
})

it('stays paused when the capture does not come back', async () => {
  await start()
  await hearMore()
  capture.set({ startCode: 7 })
  await call(['switchAudioSource', { recordType: 2 }])
  const failure = {
    code: 'START_FAILED',
    message: '启动录音失败 (code=7)',
    detail: 'code=7',
  }
  const paused = { status: 'paused' }
  await until(async () => expect((await heard()).events.slice(-2)).toEqual([failure, paused]))
  await call('resume')
  await until(async () =>
    expect((await heard()).events.slice(-4)).toEqual([failure, paused, failure, paused]),
  )

  capture.set({})
  await call('resume')
  await hearMore()
  await stop()
  expectWhole(onlyRecord())
})

it('pauses when the service can not be reached, and keeps the sound until it can', async () => {
  service.control.next('/interpretation', { status: 503 }, 4)
  expect(await start()).toEqual({ success: true })
  await until(async () =>
    expect((await heard()).events).toEqual([
      { status: 'recording' },
      { code: 'NETWORK_ERROR', message: 'Failed to reconnect after 3 attempts' },
      { status: 'paused' },
    ]),
  )
  await call('resume')
  await hearMore()
  await stop()
  expectWhole(onlyRecord())
})

it('goes on with the system’s microphone when the chosen one has been unplugged', async () => {
  await start({ inputDevice: 'Desk Microphone' })
  await hearMore()
  await call('pause')
  capture.set({ inputDevices: ['Built-in Microphone'] })
  await call('resume')
  await hearMore()
  await stop()
  expectWhole(onlyRecord())
})

it('pauses when the computer goes to sleep, and tells a page that comes later', async () => {
  await start()
  await app.shell.power('suspend')
  await until(async () => expect(await statuses()).toEqual(['recording', 'paused']))
  await app.shell.power('resume')
  await page.reload()
  expect(await page.evaluate(() => desktopBridge!.recorder.getStatus())).toBe('paused')
})
