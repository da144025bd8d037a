import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { conversation } from '../native/stand-ins/conversation'
import { PACKET_BYTES, SILENCE } from '../native/stand-ins/opus.mjs'
import { type Service, startService } from '../service/server'
import type { AiSimulTranscriptItem } from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { connectHeadset, conversationOptions, followSession } from './conversation'
import { headsetOf } from './headset'
import { until } from './until'

let service: Service
let app: App
let page: Page
let headset: ReturnType<typeof headsetOf>
let session: Awaited<ReturnType<typeof followSession>>
let login: { userid: string; session: string }

beforeAll(async () => {
  service = await startService({ port: 0 })
})
// Also runs when `beforeAll` failed, and then there is no service to close.
afterAll(() => service?.close())

beforeEach(async () => {
  service.control.reset()
  login = service.control.accounts.signIn('13800000001')
  app = await launch({ service, headset: true })
  page = await app.window('main')
  // The order matters: the headset must be connected before a session can use it, and the session
  // is followed before any test starts it, so that no event is lost.
  headset = headsetOf(app)
  await connectHeadset(page)
  session = await followSession(page)
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => app.close()
})

const records = () => service.control.conversations.records()
const statusIs = (status: string) =>
  until(async () => expect((await session.snapshot()).status).toBe(status))
/**
 * Greetings are left out, so neither `hear` nor the search for repeated turns takes them for
 * something said.
 */
const speechOf = (items: AiSimulTranscriptItem[]) =>
  items.filter(({ kind }) => kind === 'speech').map(({ sourceText }) => sourceText)

/** Waits until somebody has said this, and gives the whole transcript. */
async function hear(text: string) {
  // Assigned inside the repeated check, so what is returned is the very transcript that passed.
  let items: AiSimulTranscriptItem[] = []
  await until(async () => {
    items = (await session.snapshot()).transcriptItems
    expect(speechOf(items).some(said => said.includes(text))).toBe(true)
  })
  return items
}

it('brings what each side says to the other, and keeps all of it as one record', async () => {
  expect(await session.start(conversationOptions(login))).toMatchObject({ ok: true })
  const [first, second, third] = conversation
  // Once the third turn is there, the first two should be finished, and their translations can be
  // compared in full.
  const items = await hear(third!.text)
  expect(items.slice(0, 2)).toMatchObject([
    { side: 'remote', sourceText: first!.text, translatedText: first!.translation },
    { side: 'local', sourceText: second!.text, translatedText: second!.translation },
  ])
  // Two different fillings, so that sound which reaches the wrong ear can be told apart.
  const speech = { local: Buffer.alloc(400, 1), remote: Buffer.alloc(400, 2) }
  service.control.conversations.tell('local', { t: 'tts', l: true }, speech.local)
  service.control.conversations.tell('remote', { t: 'tts', l: true }, speech.remote)
  await until(() => {
    // They cross over: what the local side's connection speaks is for the other person, and the
    // other way round.
    expect(headset.played('farEnd').includes(speech.local)).toBe(true)
    expect(headset.played('nearEnd').includes(speech.remote)).toBe(true)
  })
  expect(headset.played('farEnd').includes(speech.remote)).toBe(false)

  // Taken before the stop, as more sound may reach the headset while the session is ending.
  const heardBefore = headset.heard('nearEnd').length
  expect(await session.send('stop')).toMatchObject({ ok: true, snapshot: { status: 'idle' } })
  expect((await session.events()).find(({ type }) => type === 'ended')).toMatchObject({
    reason: 'user',
    historySaveStatus: 'complete',
  })
  const [local, remote] = records()
  expect([local, remote]).toMatchObject([{ isComplete: true }, { isComplete: true }])
  // Each side has a record of its own, and a shared twin id ties the two together.
  expect(local!.twinRecordId).toBe(remote!.twinRecordId)
  for (const { side, sound } of records()) {
    const heard = headset.heard(side === 'local' ? 'nearEnd' : 'farEnd')
    // Silent packets are dropped on both sides before comparing. The record may end earlier than
    // the headset's sound, but what it holds must be the same packets in the same order from the
    // beginning.
    expect(spoken(heard).join().startsWith(spoken(sound).join())).toBe(true)
    // An empty record would pass the comparison above, so this limits how much may be absent. If
    // 500 packets were heard before the stop, the record must hold more than 400.
    expect(heardBefore - sound.length).toBeLessThan(100 * PACKET_BYTES)
  }
  // The history entry may appear after the stop has been answered, so it is waited for.
  await until(() =>
    expect(service.control.records.history(login.userid)).toMatchObject([
      { content: { type: 3, status: 'COMPLETE' } },
    ]),
  )
  expect(service.control.conversations.refusals()).toEqual([])
})

/** The packets that hold more than silence. */
const spoken = (sound: Buffer) =>
  Array.from({ length: sound.length / PACKET_BYTES }, (_, n) =>
    sound.toString('hex', n * PACKET_BYTES, (n + 1) * PACKET_BYTES),
  ).filter(packet => packet !== SILENCE.toString('hex'))

it('goes on with the same records after its connections were cut, and with no turn twice', async () => {
  await session.start(conversationOptions(login))
  await hear(conversation[0]!.text)
  service.control.conversations.drop('remote')
  // Waiting for `running` alone would succeed at once with the status from before the cut.
  await statusIs('reconnecting')
  await statusIs('running')
  // The first cut hit one connection, this one hits both together.
  service.control.conversations.drop('local')
  service.control.conversations.drop('remote')
  await statusIs('reconnecting')
  await statusIs('running')
  const said = speechOf(await hear(conversation[4]!.text))
  // A turn sent again after a reconnection would make the set smaller than the list.
  expect(new Set(said).size).toBe(said.length)
  // Still one record for each side: a reconnection must not open new ones.
  expect(records()).toHaveLength(2)
})

it('greets and translates in the new language after a switch in mid-sentence', async () => {
  await session.start(conversationOptions(login))
  // Only the beginning of the first sentence, so the switch comes while it is still being said.
  await hear('Hello')
  const voice = { voiceName: '', speed: 50 }
  const update = {
    sourceLang: 'fr-FR',
    targetLang: 'cmn-Hans-CN',
    voice: { sourceLanguage: voice, targetLanguage: voice },
    greeting: { enabled: true, text: 'Bonjour !', localText: '你好！' },
  }
  const result = await page.evaluate(
    update => desktopBridge!.aiSimultaneousInterpretation.updateLanguage(update),
    update,
  )
  expect(result).toMatchObject({ ok: true, snapshot: { status: 'running' } })
  // More than one packet has to reach the other person, so the greeting is heard and not just
  // listed.
  await until(() => expect(headset.played('farEnd').length).toBeGreaterThan(PACKET_BYTES))
  await until(async () =>
    expect((await session.snapshot()).transcriptItems).toContainEqual(
      expect.objectContaining({ kind: 'greeting', translatedText: 'Bonjour !' }),
    ),
  )
  const items = await hear(conversation[1]!.text)
  // The first local turn after the switch must already be translated into the new language.
  expect(items.find(({ side, kind }) => side === 'local' && kind === 'speech')).toMatchObject({
    targetLang: 'fr-FR',
  })
  // The sentence that was under way keeps the language it began with.
  expect(items[0]).toMatchObject({ side: 'remote', sourceLang: 'en-US' })
})

it('pauses while an earbud is out, and ends with the meeting', async () => {
  await session.start(conversationOptions(login))
  headset.set({ left: false })
  await statusIs('paused')
  expect(await session.snapshot()).toMatchObject({ disconnectedSide: 'left', canResume: false })
  // The session has to notice the returned earbud before it accepts `resume`, which is a command
  // of its own here.
  headset.set({})
  await until(async () => expect((await session.snapshot()).canResume).toBe(true))
  expect(await session.send('resume')).toMatchObject({ ok: true })
  await hear('Hello')
  headset.set({ isInMeeting: false })
  await statusIs('idle')
  // The reason tells this end from one by the user, which the first test sees as `user`.
  expect(await session.events()).toContainEqual(
    expect.objectContaining({ type: 'ended', reason: 'meetingDisconnected' }),
  )
  expect(records().map(({ isComplete }) => isComplete)).toEqual([true, true])
})

it('goes on under a page that is loaded again, and completes its records when the application ends', async () => {
  await session.start(conversationOptions(login))
  await hear('Hello')
  await page.reload()
  // The reload wiped the page's list of events, so only a snapshot from the shell can tell that
  // the session lives on.
  expect(await session.snapshot()).toMatchObject({ status: 'running' })
  await app.shell.quit()
  // Quitting during a session brings up a question in the page, and the application ends only
  // after the answer.
  await page.getByRole('button', { name: 'Confirm Close' }).click()
  // Checked at the service, which outlives the application.
  await until(() => expect(records().map(({ isComplete }) => isComplete)).toEqual([true, true]))
  await app.exited
  expect(headset.calls().some(({ operation }) => operation === 'recorder.stop')).toBe(true)
  const folder = join(app.userData, 'ai-simultaneous-interpretation-logs')
  const log = readdirSync(folder)
    .map(name => readFileSync(join(folder, name), 'utf8'))
    .join('')
  expect(log).toContain('"event":"sessionEnded"')
  // The log may tell what happened, but must hold neither the login's session nor these two
  // identifiers.
  for (const secret of [login.session, 'VB24A0012345', '00000000-0000-4000-8000-00000000c0de'])
    expect(log).not.toContain(secret)
})
