/** Instant answer as its user meets it: before, during and after an interview. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Service, startService } from '../service/server'
import { type App, launch } from './app'
import { captureOf } from './capture'
import { signIn, startTask } from './page-stores'
import { until } from './until'

const PHONE = '13800000001'
const SOCKET = '/interview/answers'
const API = '/interview/v1'
const FIRST_QUESTION = 'Could you tell me about yourself?'

let service: Service
let app: App
let page: Page

beforeAll(async () => {
  service = await startService({ port: 0 })
})
afterAll(() => service.close())

beforeEach(async () => {
  service.control.reset()
  service.control.accounts.resendAfter(0)
  service.control.interviews.parseTime(0)
  app = await launch({ service })
  page = await app.window('main')
  await open()
  return () => app.close()
})

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const box = () => page.getByRole('textbox')
const sent = (path: string) => service.control.requests(API + path).map(({ data }) => data)
const open = () => page.getByText('Tazu', { exact: true }).first().click()

async function signOut() {
  await button(PHONE).click()
  await page.getByText('Log out').click()
}

/** Begins a session without preparation. */
async function startSession() {
  await signIn(app, page, PHONE)
  await button('Skip context').click()
  await button('Start').click()
  await page.getByText('Recording', { exact: true }).waitFor()
  // The sound is captured while the connection is still being made.
  await until(() => expect(service.control.sockets(SOCKET)).toHaveLength(1))
}

/** The service has kept what the computer played, all of it since the connection was there. */
async function expectWholeSound(before: number) {
  await until(() => expect(service.control.interviews.history()).toHaveLength(1))
  const [{ sessionUid = '' } = {}] = service.control.interviews.history()
  const kept = await page.evaluate(
    async address => [...new Uint8Array(await (await fetch(address)).arrayBuffer())],
    `${service.origin}/files/recordings/${sessionUid}.wav`,
  )
  const heard = captureOf(app).sound()
  const sound = Buffer.from(kept).subarray(44)
  expect(sound.length).toBeGreaterThanOrEqual(heard.length - before)
  expect(heard.subarray(-sound.length).equals(sound)).toBe(true)
  expect(service.control.interviews.refusals()).toEqual([])
}

it('prepares with a login on the way, answers, and plays it all again', async () => {
  await box().fill('I build search engines.')
  await button('Process with AI').click()
  await page.getByRole('dialog').waitFor()
  await signIn(app, page, PHONE)
  await button('Get ready').waitFor()
  expect(sent('/session-context/create')).toEqual([{ rawText: 'I build search engines.' }])

  const framework = await box().inputValue()
  await box().fill(framework.replace('search', 'steam'))
  await button('Get ready').dblclick()
  await button('Start').click()
  await until(() => expect(service.control.sockets(SOCKET)[0]?.messages.length).toBeGreaterThan(3))
  const before = captureOf(app).sound().length
  await page.getByRole('article').getByText('I build steam engines.').waitFor()
  expect(sent('/session-context/confirm')).toMatchObject([
    { confirmedText: expect.stringContaining('steam') },
  ])
  await button('End').click()
  await page.getByText('Records', { exact: true }).click()
  await page.getByText('Record saved to history').waitFor()
  await expectWholeSound(before)

  await open()
  await button('History').click()
  await button(FIRST_QUESTION).click()
  await button('Play').click()
  await page.locator('[aria-current="true"]').getByText(FIRST_QUESTION).waitFor()
})

it('pauses where the connection is cut, and goes on only when told to', async () => {
  await startSession()
  await page.getByRole('article').waitFor()
  await button('Pause').click()
  await button('Play').click()
  await page.getByText('Recording', { exact: true }).waitFor()
  expect(service.control.sockets(SOCKET)).toHaveLength(1)

  service.control.sockets(SOCKET)[0]!.drop()
  await page.getByText('Network error, please check your network and try again').waitFor()
  await page.getByText('Recognition Paused').waitFor()
  const heard = captureOf(app).sound().length
  service.control.next(SOCKET, { status: 503 })
  await button('Play').click()
  await page.getByText('Failed to resume recording').waitFor()
  expect(captureOf(app).sound().length).toBe(heard)

  await button('Play').click()
  await page.getByText('Recording', { exact: true }).waitFor()
  await until(() =>
    expect(service.control.sockets(SOCKET).at(-1)!.messages.length).toBeGreaterThan(3),
  )
  expect(service.control.interviews.refusals()).toEqual([])
})

it.each([
  ['the page is loaded again', () => page.reload()],
  ['the user signs out', signOut],
  [
    'the login runs out',
    async () => {
      service.control.accounts.expire(PHONE)
      await page.evaluate(() => {
        location.hash = '/data-center'
      })
    },
  ],
])('hears nothing any more when %s', async (_, happen) => {
  await startSession()
  await until(() => expect(service.control.sockets(SOCKET)[0]!.messages.length).toBeGreaterThan(2))
  await happen()
  await until(() => expect(service.control.sockets(SOCKET)[0]!.closed).toBeDefined())
  const heard = captureOf(app).sound().length
  await page.waitForTimeout(300)
  expect(captureOf(app).sound().length).toBe(heard)
})

it('asks before the application closes over a session, and ends it properly on a slow line too', async () => {
  await startSession()
  const [socket] = service.control.sockets(SOCKET)
  const goOn = socket!.stall()
  await until(() => expect(captureOf(app).sound().length).toBeGreaterThan(32_000))
  await app.shell.quit()
  await button('Confirm Close').click()
  expect(await Promise.race([app.exited, wait(1500, 'still there')])).toBe('still there')
  goOn()
  await app.exited
  expect(socket!.messages.at(-1)).toBe('{"type":"end"}')
  expect(service.control.interviews.history()).toHaveLength(1)
})

it('ends a session properly that a page has left just before the application closes', async () => {
  await startSession()
  const [socket] = service.control.sockets(SOCKET)
  const goOn = socket!.stall()
  await until(() => expect(captureOf(app).sound().length).toBeGreaterThan(32_000))
  await page.reload()
  await app.shell.quit()
  expect(await Promise.race([app.exited, wait(1500, 'still there')])).toBe('still there')
  goOn()
  await app.exited
  expect(service.control.interviews.history()).toHaveLength(1)
})

it('begins anew, in the language chosen now, where the service has ended the session with an error', async () => {
  service.control.interviews.say([])
  await startSession()
  service.control.interviews.tell({ type: 'error', code: 'BUSY', message: '', fatal: true })
  service.control.interviews.tell({ type: 'session_ended' })
  await button('Retry').first().waitFor()
  await button('Language: Chinese').click()
  await page.getByRole('menuitemradio', { name: 'English' }).click()
  await button('Retry').first().click()
  await page.getByText('Recording', { exact: true }).waitFor()
  expect(sent('/sessions')).toMatchObject([{ language: 'zh-CN' }, { language: 'en-US' }])
})

it('shows what is true when the capture fails, and does it the next time', async () => {
  const capture = captureOf(app)
  await signIn(app, page, PHONE)
  await button('Skip context').click()
  capture.set({ startCode: 7 })
  await button('Start').click()
  await page.getByText('Failed to start recording').waitFor()
  capture.set({})
  await button('Start').click()
  // Without a connection the sound reaches nobody, and a pause is one whatever the capture says.
  await page.getByRole('article').first().waitFor()

  capture.set({ failing: ['stopRecord'] })
  await button('Pause').click()
  await page.getByText('Failed to pause recording').waitFor()
  await page.getByText('Recording', { exact: true }).waitFor()
  await button('End').click()
  await page.getByText('Failed to stop recording').waitFor()
  await page.getByText('Recognition Paused').waitFor()
  capture.set({})
  await button('End').click()
  await page.getByText('Record saved to history').waitFor()
  expect(service.control.interviews.history()).toHaveLength(1)
})

it('stops one answer, and runs or loads nothing that stands in another', async () => {
  const ask = (text: string, begin: number) => ({ begin, end: begin + 300, text, translation: '' })
  service.control.interviews.say([ask('Who are you?', 500), ask('And why?', 5000)])
  service.control.interviews.answer({
    text: `<img src="data:," onerror="globalThis.ran = true">**bold** [link](${service.origin}/web/x) <a href="javascript:globalThis.ran=true">bad</a>`,
    pause: 300,
  })
  await startSession()
  await button('Stop Answer').click()
  await page.getByText('（Answer stopped）').waitFor()
  service.control.interviews.answer({
    text: `<img src="data:," onerror="globalThis.ran = true"> **bold** [link](${service.origin}/web/x)`,
  })
  await page.getByRole('article').nth(1).getByRole('link', { name: 'link' }).click()
  await until(async () =>
    expect((await app.shell.opened()).links).toEqual([`${service.origin}/web/x`]),
  )
  expect(await page.evaluate(() => 'ran' in globalThis)).toBe(false)
  expect(page.url()).toContain('ta-zu')
})

it('leaves its text and Enter to an input method that is at work', async () => {
  await signIn(app, page, PHONE)
  const release = service.control.hold(`${API}/sensitive-word/check`)
  await box().fill('国家机密')
  await box().press('Enter')
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'ma', selectionStart: 2, selectionEnd: 2 })
  release()
  await page.getByText('Sensitive content detected').waitFor()
  expect(await box().inputValue()).toBe('国家机密ma')
  await keyboard.send('Input.insertText', { text: '吗' })
  service.control.reset()
  service.control.interviews.parseTime(0)
  await box().fill('我做搜索引擎')
  await box().dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  await box().press('Shift+Enter')
  expect(await box().inputValue()).toBe('我做搜索引擎\n')
  expect(sent('/sensitive-word/check')).toEqual([])
  await box().press('Enter')
  await button('Get ready').waitFor()
})

it('asks for a login that has run out before it starts', async () => {
  await signIn(app, page, PHONE)
  await button('Skip context').click()
  service.control.accounts.expire(PHONE)
  await button('Start').click()
  await until(() => expect(sent('/sessions')).toHaveLength(1))
  await button('Log in/Register').waitFor()
  await button('Start').click()
  await page.getByRole('dialog').waitFor()
  await signIn(app, page, PHONE)
  await page.getByText('Recording', { exact: true }).waitFor()
  expect(sent('/sessions')).toHaveLength(2)
})

it.each([
  ['its user ends it', () => button('End').click()],
  ['its user signs out', signOut],
])('does not claim to have kept what never reached the service when %s', async (_, end) => {
  await signIn(app, page, PHONE)
  await button('Skip context').click()
  const unusable = { sessionId: 'one', wsPath: ':no port' }
  service.control.next(`${API}/sessions`, { code: '000000', data: unusable })
  await button('Start').click()
  await page.getByText('Recognition Paused').waitFor()
  await end()
  await page.getByText('Network error, failed to save content').waitFor()
})

it.each([
  ['a session', startSession],
  [
    'one that is still being made',
    async () => {
      await signIn(app, page, PHONE)
      await box().fill('I build search engines.')
      await button('Process with AI').click()
      await button('Get ready').click()
      service.control.next(`${API}/session-context/confirm`, { silent: true })
      await button('Start').click()
    },
  ],
])('ends %s for another task, and keeps what is prepared for the next one', async (_, begin) => {
  await begin()
  await page.evaluate(() => {
    location.hash = '/simultaneous-interpretation'
  })
  await button('Start').click()
  await button('Confirm Start').click()
  await app.window('floating-subtitle')
  await page.evaluate(() => desktopBridge!.si.restoreMainWindow())
  await open()
  await page.getByText('Settings', { exact: true }).waitFor()
  await box().fill('By hand')
  await page.getByText('Records', { exact: true }).click()
  await open()
  expect(await box().inputValue()).toBe('By hand')
})

it('asks before it takes the place of another task', async () => {
  const stopped = page.waitForEvent('console', message => message.text().includes('stopped: user'))
  await signIn(app, page, PHONE)
  await startTask(page)
  await button('Skip context').click()
  await button('Start').click()
  await button('Confirm Start').click()
  await stopped
  await page.getByText('Recording', { exact: true }).waitFor()
})

it('renames and deletes only what was in sight when it was chosen', async () => {
  const { userid } = service.control.accounts.signIn(PHONE)
  for (let count = 21; count > 0; count--) {
    const startedAt = Date.now() - count * 3_600_000
    service.control.interviews.add(userid, { startedAt, scene: `Session ${count}` })
  }
  const names = () => service.control.interviews.history().map(({ scene }) => scene)
  await signIn(app, page, PHONE)
  await button('History').click()
  await button('Session 3').dblclick()
  const drawer = page.getByRole('dialog', { name: 'History' })
  await drawer.getByRole('heading', { name: 'Session 3' }).waitFor()
  const showNext = service.control.hold(`${API}/interview-history/detail`)
  await drawer.getByRole('button', { name: 'Next' }).click()
  await drawer.getByRole('button', { name: 'Rename' }).click()
  const renaming = page.getByRole('dialog', { name: 'Rename' })
  await renaming.getByRole('textbox').fill('Third')
  showNext()
  await drawer.getByRole('heading', { name: 'Session 4' }).waitFor()
  await button('Confirm').click()
  await renaming.waitFor({ state: 'hidden' })
  expect(names().slice(1, 4)).toEqual(['Session 2', 'Third', 'Session 4'])
  await drawer.getByRole('button', { name: 'Close' }).click()

  const turnPage = service.control.hold(`${API}/interview-history/sessions`)
  await page.getByRole('listitem', { name: 'page 2' }).click()
  await page.getByRole('checkbox').first().check()
  turnPage()
  await button('Session 21').waitFor()
  await page.getByRole('checkbox').first().check()
  await button('Delete').last().dblclick()
  await button('Confirm Delete').click()
  await button('Session 20').waitFor()
  expect(names()).toHaveLength(20)
  expect(names()).toContain('Session 1')
})

it('shows no longer what was deleted although the answer got lost', async () => {
  const { userid } = service.control.accounts.signIn(PHONE)
  for (const scene of ['Kept', 'Gone']) service.control.interviews.add(userid, { scene })
  await signIn(app, page, PHONE)
  await button('History').click()
  service.control.next(`${API}/interview-history/delete`, { drop: 'after' })
  for (const _ of ['lost', 'refused']) {
    await page
      .getByRole('listitem')
      .filter({ hasText: 'Gone' })
      .getByRole('button', { name: 'Delete' })
      .click()
    await button('Confirm Delete').click()
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  await button('Gone').waitFor({ state: 'detached' })
  expect(await button('Kept').count()).toBe(1)
})

it('goes on from what failed or was late in the details of a session', async () => {
  const { userid } = service.control.accounts.signIn(PHONE)
  const turn = { question: 'Why?', questionStartMs: 30_000, answer: 'So.' }
  const turns = [
    { ...turn, qaUid: '1', questionStartMs: 0 },
    { ...turn, qaUid: '2' },
  ]
  const scene = 'Long '.repeat(20).trim()
  const id = service.control.interviews.add(userid, { scene, turns }, Buffer.alloc(2_000_000))
  service.control.interviews.add(userid, { scene: 'Newest', startedAt: Date.now() })
  await signIn(app, page, PHONE)
  await button('History').click()
  await button('Newest').click()
  const drawer = page.getByRole('dialog', { name: 'History' })
  const next = drawer.getByRole('button', { name: 'Next' })
  await next.click({ trial: true })
  service.control.next(`${API}/interview-history/detail`, { code: '999999' })
  await next.click()
  await drawer.getByText('Failed to load details').waitFor()
  const play = service.control.hold(`/files/recordings/${id}.wav`)
  await next.click()

  await drawer.getByRole('button', { name: '02: Why?' }).click()
  play()
  await drawer.getByRole('button', { name: 'Play' }).click()
  await drawer.getByText('00:31', { exact: true }).waitFor()

  await drawer.getByRole('button', { name: 'Rename' }).click()
  await button('Confirm').click()
  await until(() => expect(service.control.interviews.history()[1]?.scene).toBe(scene.slice(0, 49)))
})

it('saves, and tells, nothing of one user once another is signed in', async () => {
  const { userid } = service.control.accounts.signIn(PHONE)
  const id = service.control.interviews.add(userid, { scene: 'Secret' }, Buffer.alloc(6400))
  await signIn(app, page, PHONE)
  await button('History').click()
  await button('Secret').click()
  const drawer = page.getByRole('dialog', { name: 'History' })
  await drawer.getByRole('button', { name: 'Play' }).click({ trial: true })
  const answer = service.control.hold(`/files/recordings/${id}.wav`)
  await drawer.getByRole('button', { name: 'Export' }).click()
  await page.getByRole('menuitem', { name: 'Export Audio' }).click()
  await drawer.getByRole('button', { name: 'Close' }).click()
  const refusal = { code: '408011', desc: 'Secret is in use' }
  const refuse = service.control.hold(`${API}/interview-history/delete`, refusal)
  await button('Delete').click()
  await button('Confirm Delete').click()
  await signIn(app, page, '13800000002')
  await button('13800000002').waitFor()
  refuse()
  answer()
  await page.waitForTimeout(1000)
  expect(existsSync(app.downloads) && readdirSync(app.downloads)).toEqual([])
  expect(await page.getByRole('alert').count()).toBe(0)
})

it('keeps 45 sessions in order, whatever is deleted, renamed or saved', async () => {
  const { userid } = service.control.accounts.signIn(PHONE)
  const sound = Buffer.from(Array.from({ length: 64_000 }, (_, n) => n % 251))
  for (let count = 45; count > 0; count--) {
    const startedAt = Date.now() - count * 3_600_000
    const times = { startedAt, endedAt: startedAt + 59_999 }
    const scene = count === 45 ? 'Why: "A/B"?' : `Session ${count}`
    service.control.interviews.add(userid, { ...times, scene }, sound)
  }
  await signIn(app, page, PHONE)
  await button('History').click()
  const rows = page.getByRole('listitem').filter({ has: page.getByRole('checkbox') })
  await until(async () => expect(await rows.count()).toBe(20))
  await rows.last().scrollIntoViewIfNeeded()
  await page.getByRole('listitem', { name: 'page 2' }).click()
  await button('Session 21').waitFor()
  expect((await button('Session 21').boundingBox())?.y).toBeGreaterThan(0)
  await page.getByRole('listitem', { name: 'page 3' }).click()
  await until(async () => expect(await rows.count()).toBe(5))

  await rows.last().getByRole('button', { name: 'Export' }).click()
  await page.getByRole('menuitem', { name: 'Export Audio' }).click()
  await page.getByText('Original audio export started').waitFor()
  await until(() => expect(existsSync(app.downloads) && readdirSync(app.downloads)).toHaveLength(1))
  const [name = ''] = readdirSync(app.downloads)
  expect(name).toBe('Why_ _A_B__-音频.wav')
  await until(() =>
    expect(readFileSync(join(app.downloads, name)).subarray(44).equals(sound)).toBe(true),
  )

  await button('Session 42').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Rename' }).click()
  await page.getByRole('dialog', { name: 'Rename' }).getByRole('textbox').fill(' The best one ')
  await button('Confirm').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await button('The best one').waitFor()

  await rows.first().getByRole('checkbox').check()
  await page.getByRole('checkbox', { name: 'Multi-select' }).last().click()
  await button('Delete').last().click()
  await button('Confirm Delete').dblclick()
  await until(async () => expect(await rows.count()).toBe(20))
  await button('Session 21').waitFor()
  expect(sent('/interview-history/delete')).toHaveLength(1)
  expect(service.control.interviews.history()).toHaveLength(40)
})
