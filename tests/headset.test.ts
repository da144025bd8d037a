import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { conversation, placeOf } from '../native/stand-ins/conversation'
import { decodeSpeech, PACKET_BYTES } from '../native/stand-ins/opus.mjs'
import { type App, launch } from './app'
import { headsetOf } from './headset'

let app: App
let headset: ReturnType<typeof headsetOf>
let page: Awaited<ReturnType<App['window']>>

beforeAll(async () => {
  app = await launch({ service: false })
  headset = headsetOf(app)
  page = await app.window('main')
})
// Setting nothing puts the defaults back, so a test starts with the earbuds in reach whatever the
// one before it had set.
beforeEach(() => headset.set({}))
afterAll(() => app?.close())

it('lets a page record with the earbuds and play on them', async () => {
  const name = await page.evaluate(async () => {
    const { headset } = desktopBridge!
    await headset.initialize()
    const [device] = await headset.refresh()
    await headset.connect(device?.deviceId)
    return device?.name
  })
  expect(name).toBe('Vessla Buds')

  const { frames, seconds } = await page.evaluate(async () => {
    const { headset } = desktopBridge!
    const frames: { side: string; sequence: number; data: number[] }[] = []
    // The bytes are spread into plain arrays because the frames leave the page as the serialised
    // result of evaluate.
    const end = headset.onData(({ audioType, sequence, data }) =>
      frames.push({ side: audioType, sequence, data: [...data] }),
    )
    const options = { sessionId: 's', mode: 'call', compressionRatio: '16:1' } as const
    await headset.recorder.start(options)
    const begin = performance.now()
    await new Promise(resolve => setTimeout(resolve, 3500))
    await headset.recorder.stop('s')
    end()
    return { frames, seconds: (performance.now() - begin) / 1000 }
  })
  const spoken = frames.filter(({ side }) => side === 'farEnd')
  const sound = Buffer.concat(spoken.map(({ data }) => Buffer.from(data)))
  // The sequence counts packets, not frames: after a frame with sequence 0 and 120 bytes, which is
  // three packets of 40, the next frame must carry 3. A lost or repeated frame breaks the chain.
  const packets = spoken.reduce((next, { sequence, data }) => {
    expect(sequence).toBe(next)
    return next + data.length / PACKET_BYTES
  }, 0)
  expect(sound.equals(headset.heard('farEnd').subarray(0, sound.length))).toBe(true)
  // At 20 ms a packet, 50 packets make a second, so 3.5 seconds give about 175. With 0 digits the
  // two may differ by less than half a second.
  expect(packets / 50).toBeCloseTo(seconds, 0)
  // The conversation counts in milliseconds. A begin of 400 would be packet 20, thus byte 800.
  const begin = conversation[0]!.begin
  expect(placeOf(sound.subarray((begin / 20) * PACKET_BYTES).subarray(0, PACKET_BYTES))).toEqual({
    side: 'farEnd',
    moment: begin,
  })

  const finished = await page.evaluate(
    async data => {
      const { headset } = desktopBridge!
      const stream = { sessionId: 's', audioType: 'nearEnd' } as const
      // Listens before the player starts, so that the event can't come too early to be heard.
      const finished = new Promise(resolve => {
        headset.onEvent(({ event, payload }) => event === 'playerFinished' && resolve(payload))
      })
      await headset.player.start(stream)
      const begin = performance.now()
      await headset.player.feed({ ...stream, data: new Uint8Array(data), isLastFrame: true })
      return { stream: await finished, took: performance.now() - begin }
    },
    [...sound.subarray(-50 * PACKET_BYTES)],
  )
  expect(finished.stream).toEqual({ sessionId: 's', audioType: 'nearEnd' })
  // The 50 packets last 1000 ms, so a player that reports its end on receiving the data, not on
  // playing it, fails here.
  expect(finished.took).toBeGreaterThan(950)
  // The copy has a buffer of its own that starts at byte 0; the buffer behind a Node Buffer may be
  // a larger, shared one.
  const played = new Int16Array(Uint8Array.from(decodeSpeech(headset.played('nearEnd'))).buffer)
  expect(played.some(sample => Math.abs(sample) > 3000)).toBe(true)
})

it('tells pages what fails, with its code', async () => {
  const failures = await page.evaluate(async () => {
    const { headset } = desktopBridge!
    // Turns a rejection into a plain object that can leave the page with its code and operation. A
    // call that succeeds gives undefined, which then fails the comparison.
    const failureOf = (call: Promise<unknown>) =>
      call.then(
        () => undefined,
        ({ name, code, message, operation }) => ({ name, code, message, operation }),
      )
    return [
      await failureOf(headset.connect('')),
      await failureOf(headset.connect('other')),
      await failureOf(headset.player.stopAll(' ')),
    ]
  })
  const name = 'BluetoothManagerError'
  expect(failures).toEqual([
    {
      name,
      code: 'invalidArgument',
      message: 'deviceId must be a non-empty string',
      operation: 'connect',
    },
    { name, code: 'unknown', message: 'The headset is out of reach', operation: 'connect' },
    {
      name,
      code: 'invalidArgument',
      message: 'sessionId must be a non-empty string',
      operation: 'stopAllPlayer',
    },
  ])
})
