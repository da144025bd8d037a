import { once } from 'node:events'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { WebSocket, WebSocketServer } from 'ws'
import { startService } from '../../service/server'
import { replyFrame } from '../../service/speech-cloud/frame'
import { type App, launch } from '../app'
import { connectHeadset, conversationOptions, followSession } from '../conversation'
import { type Figure, median } from './figure'

const SPEECH = Buffer.alloc(400, 1)

async function converse(env = {}) {
  const service = await startService({ port: 0 })
  const app = await launch({ service, headset: true, env })
  const page = await app.window('main')
  await connectHeadset(page)
  // Nobody says anything but what the figure lets them say.
  service.control.conversations.say([])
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
  const file = join(standIns, 'headset.played.nearEnd')
  const size = () => (existsSync(file) ? statSync(file).size : 0)
  // No two pieces of speech shall meet.
  await new Promise(resolve => setTimeout(resolve, 60))
  const before = size()
  const begin = performance.now()
  send()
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
    const connected = new Promise(resolve => server.once('connection', resolve))
    const bare = await launch({
      main: join(import.meta.dirname, 'conversation.cjs'),
      service: false,
      headset: true,
      env: { SPEECH_ADDRESS: `ws://127.0.0.1:${port}` },
    })
    await connected
    const { tell } = service.control.conversations
    const ours = () => timeToPlayer(app, () => tell('remote', { t: 'tts' }, SPEECH))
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

/** Megabytes of the shell's objects, without what is only waiting to be collected. */
async function memoryOf({ output }: App) {
  const debug = new WebSocket(/ws:\/\/\S+/.exec(output)![0])
  await once(debug, 'open')
  const ask = async (method: string) => {
    debug.send(JSON.stringify({ id: 1, method }))
    const [reply] = await once(debug, 'message')
    return JSON.parse(`${reply}`).result
  }
  await ask('HeapProfiler.collectGarbage')
  const { usedSize } = await ask('Runtime.getHeapUsage')
  debug.close()
  return usedSize / 1024 / 1024
}

export const longConversation: Figure = {
  name: "the shell's memory after 1,000 turns of a conversation, against 500",
  // What was said is kept, some three kilobytes a turn; nothing else may be.
  aim: 1.15,
  unit: 'MB',
  rounds: 1,
  async prepare() {
    const { app, service, session, end } = await converse({ NODE_OPTIONS: '--inspect=0' })
    const { tell } = service.control.conversations
    let turns = 0
    async function speakUntil(count: number) {
      for (; turns < count; turns++) {
        const side = turns % 2 ? 'local' : 'remote'
        const times = [turns * 3000, turns * 3000 + 2000]
        const text = `This is what was said in turn ${turns}.`
        const result = { r: text, pgs: true, textserial: turns + 1 }
        const start = { segmentstart: true, segmentserial: [turns + 1, turns + 1] }
        for (let words = 5; words < text.length; words += 5) {
          const part = { ...result, ...(words === 5 && start), r: text.slice(0, words), pgs: false }
          tell(side, { t: 'iat', iatresulttime: times, ...part })
        }
        tell(side, { t: 'iat', iatresulttime: times, ...result })
        tell(side, { t: 'its', itsrinfo: { itsreqtim: times }, ...result })
        tell(side, { t: 'tts', l: true }, SPEECH)
        await new Promise(resolve => setTimeout(resolve, 10))
      }
      const { transcriptItems } = await session.snapshot()
      if (transcriptItems.length !== count)
        throw new Error(`${transcriptItems.length} turns in place of ${count}`)
      return memoryOf(app)
    }
    return { bare: () => speakUntil(500), ours: () => speakUntil(1000), end }
  },
}
