/*
 * Measures conversations through a headset: how soon translated speech reaches the earbuds, and
 * whether memory, work and frames stay level as the turns add up. `converse` starts a service and
 * an application with a conversation under way, and `talk` then speaks turns into it through the
 * service. The figures of length compare one conversation with itself, early and late, so they
 * need the early side, `bare`, to be measured first, as `measure` does. The shell's figures are
 * read through Node's debugger, those of the page through the browser.
 */
import { once } from 'node:events'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { WebSocket, WebSocketServer } from 'ws'
import { type Service, startService } from '../../service/server'
import { replyFrame } from '../../service/speech-cloud/frame'
import { type App, launch } from '../app'
import { connectHeadset, conversationOptions, followSession } from '../conversation'
import { signIn } from '../page-stores'
import { type Figure, median } from './figure'
import { longestFrame, workOf } from './frames'

const SPEECH = Buffer.alloc(400, 1)

async function converse(env = {}) {
  const service = await startService({ port: 0 })
  const app = await launch({ service, headset: true, env })
  const page = await app.window('main')
  await connectHeadset(page)
  // Nobody says anything but what the figure lets them say.
  service.control.conversations.say([])
  // Starts the conversation through the session and not by clicks, so a refusal shows in `ok` and
  // ends the figure here.
  const session = await followSession(page)
  const { ok } = await session.start(
    conversationOptions(service.control.accounts.signIn('13800000001')),
  )
  if (!ok) throw new Error('The conversation did not start')
  const end = async () => {
    await session.send('stop')
    await app.close()
    await service.close()
  }
  return { app, service, session, end }
}

/** Milliseconds until the earbuds have been fed; their stand-in notes it at once. */
async function timeToPlayer({ standIns }: App, send: () => void) {
  // What the remote side says is fed to the player for `nearEnd`, in the bare application too, so
  // one file serves both measurements.
  const file = join(standIns, 'headset.played.nearEnd')
  const size = () => (existsSync(file) ? statSync(file).size : 0)
  // No two pieces of speech shall meet.
  await wait(60)
  const before = size()
  const begin = performance.now()
  send()
  // Looks again on every turn of the event loop; a timer would add its own delay to a time this
  // short.
  while (size() === before) await new Promise(setImmediate)
  return performance.now() - begin
}

export const translatedSpeech: Figure = {
  name: "translated speech from the service's frame to the earbuds' player, against an application that only hands it on",
  aim: 1.5,
  rounds: 41,
  summary: median,
  async prepare() {
    const { app, service, end } = await converse()
    const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
    await once(server, 'listening')
    const { port } = server.address() as { port: number }
    // Listened for before the launch, so that the connection cannot come unnoticed.
    const connected = new Promise(resolve => server.once('connection', resolve))
    const bare = await launch({
      main: join(import.meta.dirname, 'conversation.cjs'),
      service: false,
      headset: true,
      env: { SPEECH_ADDRESS: `ws://127.0.0.1:${port}` },
    })
    // The bare application connects only after its player has started, so from here on it is ready
    // for speech.
    await connected
    const { tell } = service.control.conversations
    const ours = () => timeToPlayer(app, () => tell('remote', { t: 'tts' }, SPEECH))
    // The first pieces pay for code that runs for the first time, and are not counted.
    for (let warm = 0; warm < 10; warm++) await ours()
    return {
      ours,
      bare: () =>
        timeToPlayer(bare, () => {
          for (const socket of server.clients) socket.send(replyFrame({ t: 'tts' }, SPEECH))
        }),
      async end() {
        await bare.close()
        server.close()
        await end()
      },
    }
  },
}

/** Asks the shell, which was started with `inspected`, through its debugger. */
const inspected = { NODE_OPTIONS: '--inspect=0' }
/**
 * Finds the debugger's address in what the process has printed, because port 0 lets Node choose
 * any free one. Each call opens a connection of its own with a single request, so the first
 * message is its reply and the id can stay 1.
 */
async function inspect({ output }: App, method: string, params = {}) {
  const debug = new WebSocket(/ws:\/\/\S+/.exec(output)![0])
  await once(debug, 'open')
  debug.send(JSON.stringify({ id: 1, method, params }))
  const [reply] = await once(debug, 'message')
  debug.close()
  return JSON.parse(`${reply}`).result
}

/** Megabytes of the shell's objects, without what is only waiting to be collected. */
async function memoryOf(app: App) {
  await inspect(app, 'HeapProfiler.collectGarbage')
  const { usedSize } = await inspect(app, 'Runtime.getHeapUsage')
  return usedSize / 1024 / 1024
}

/** Lets both sides take turns; each says its sentence word by word, where there is a `pause` between the words. */
function talk({ control }: Service) {
  const { tell } = control.conversations
  // Kept between calls, so the numbering goes on: two calls for 500 turns speak 0 to 499 and then
  // 500 to 999.
  let turns = 0
  return async (count: number, pause?: number) => {
    for (const end = turns + count; turns < end; turns++) {
      // Even turns are the remote side's, odd ones the local side's. Turn 7 is local, lasts from
      // 21000 to 23000 and has the serial 8.
      const side = turns % 2 ? 'local' : 'remote'
      const times = [turns * 3000, turns * 3000 + 2000]
      const text = `This is what was said in turn ${turns}.`
      const result = { r: text, pgs: true, textserial: turns + 1 }
      const start = { segmentstart: true, segmentserial: [turns + 1, turns + 1] }
      // `words` counts characters, five more each time. The 32 characters of turn 7 make six
      // unfinished parts, from "This " up to 30 characters, before the whole sentence follows
      // below.
      for (let words = 5; pause && words < text.length; words += 5) {
        const part = { ...result, ...(words === 5 && start), r: text.slice(0, words), pgs: false }
        tell(side, { t: 'iat', iatresulttime: times, ...part })
        await wait(pause)
      }
      // The start of a segment is announced once: by the first part where there is a pause,
      // otherwise by this whole sentence.
      tell(side, { t: 'iat', iatresulttime: times, ...(!pause && start), ...result })
      tell(side, { t: 'its', itsrinfo: { itsreqtim: times }, ...result })
      tell(side, { t: 'tts', l: true }, SPEECH)
      // Without a `pause` this still waits Node's default of 1 ms, which gives the sockets their
      // turn.
      await wait(pause)
    }
  }
}

export const longConversation: Figure = {
  name: "the shell's memory after 1,000 turns of a conversation, against 500",
  // What was said is kept, some three kilobytes a turn; nothing else may be.
  aim: 1.15,
  unit: 'MB',
  rounds: 1,
  async prepare() {
    const { app, service, session, end } = await converse(inspected)
    const say = talk(service)
    // `count` is the total so far, not what is added: each call speaks 500 turns more. Thus `bare`
    // must come before `ours`, and a second round would reach 1,500 and throw.
    async function speakUntil(count: number) {
      await say(500, 1)
      const { transcriptItems } = await session.snapshot()
      // Each turn must have left exactly one item; otherwise the two amounts of memory would stand
      // for other lengths than the name says.
      if (transcriptItems.length !== count)
        throw new Error(`${transcriptItems.length} turns in place of ${count}`)
      return memoryOf(app)
    }
    return { bare: () => speakUntil(500), ours: () => speakUntil(1000), end }
  },
}

/** Speaks a turn at the pace of speech after many others, with the conversation on the screen. */
const afterHours =
  (measure: (app: App, page: Page, speak: () => Promise<unknown>) => Promise<number>) =>
  async () => {
    const { app, service, session, end } = await converse(inspected)
    const page = await app.window('main')
    await signIn(app, page, '13800000001')
    await page.evaluate(() => location.assign('#/ai-simultaneous-interpretation'))
    const say = talk(service)
    async function speakAfter(turns: number) {
      // Speaks only what is missing. After 100 turns and three measurements of 20 there are 160,
      // so the long side adds 7,040.
      const { transcriptItems } = await session.snapshot()
      await say(turns - transcriptItems.length)
      // The two sides come over connections of their own, and either may be behind.
      const last = page.getByText(new RegExp(`in turn (${turns - 2}|${turns - 1})\\.`)).first()
      await last.waitFor({ timeout: 300_000 })
      await wait(1000)
      // The garbage of so many quick turns is collected in some of them.
      const results: number[] = []
      for (const _ of [1, 2, 3]) results.push(await measure(app, page, () => say(TURNS, 80)))
      return median(results)
    }
    return { bare: () => speakAfter(100), ours: () => speakAfter(7200), end }
  }
/**
 * The turns in one measurement, by which the figures of work are divided.
 */
const TURNS = 20

export const turnInShell: Figure = {
  name: "the shell's work for a turn of a conversation after 7,200 turns, against 100",
  aim: 1.3,
  rounds: 1,
  prepare: afterHours(async (app, _, speak) => {
    // Processor time of the whole shell process, from microseconds to milliseconds. The pauses
    // between words cost nothing here, as they would on a clock.
    const work = async () => {
      const expression = '(({ user, system }) => user + system)(process.cpuUsage())'
      const { result } = await inspect(app, 'Runtime.evaluate', { expression })
      return result.value / 1000
    }
    const before = await work()
    await speak()
    return ((await work()) - before) / TURNS
  }),
}

export const turnInPage: Figure = {
  name: "the page's work for a turn of a conversation after 7,200 turns, against 100",
  aim: 1.3,
  rounds: 1,
  prepare: afterHours(async (_, page, speak) => (await workOf(page, speak)) / TURNS),
}

export const turnFrames: Figure = {
  name: 'longest frame while a conversation goes on after 7,200 turns, against 100',
  aim: 'no frame over 50 ms',
  rounds: 1,
  prepare: afterHours((_, page, speak) => longestFrame(page, speak)),
}
