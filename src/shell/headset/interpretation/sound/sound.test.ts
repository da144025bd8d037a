/** Sound on its way between the earbuds and the service. */
import { expect, it, vi } from 'vitest'
import { batchOpusFramesForHeadset } from '../route/greeting-tts-client'
import { OpusPacketizer } from './opus-packetizer'
import { GREETING_PCM_TO_OPUS_PROFILE, PcmToOpusEncoder } from './pcm-to-opus-encoder'
import { TtsPlaybackRouter } from './tts-playback-router'

const frames = (count: number, fill = 0) => new Uint8Array(count * 40).fill(fill)

it('packs frames that follow each other, and gives up what a gap has torn', () => {
  const packetizer = new OpusPacketizer()
  const push = (count: number, sequence: number) => {
    const { packets, sequenceGaps } = packetizer.push(frames(count), sequence)
    return [packets.length, sequenceGaps]
  }
  // Frames 100 to 107 leave as a packet; 108 to 111 wait until the next push completes them.
  expect(push(12, 100)).toEqual([1, 0])
  expect(push(4, 112)).toEqual([1, 0])
  expect(push(4, 116)).toEqual([0, 0])
  // Frame 120 is missing, so 116 to 119 are given up and 121 to 128 form a packet of their own.
  expect(push(8, 121)).toEqual([1, 1])
  // 129 is expected: 127 and 128 are repeats and count as two gaps, while 129 and 130 are kept.
  expect(push(4, 127)).toEqual([0, 2])
  // 100 bytes aren't whole frames. The refusal also forgets the sequence, which is why 500 starts
  // without a gap.
  expect(packetizer.push(new Uint8Array(100), 131).invalidBytes).toBe(100)
  expect(push(8, 500)).toEqual([1, 0])
})

function createRouter() {
  const fed: number[] = []
  const waiting: (() => void)[] = []
  const router = new TtsPlaybackRouter({
    // Each piece is known by its first byte, and its feed stays open until `settle` releases it.
    feed(payload) {
      fed.push(payload[0]!)
      return new Promise<void>(resolve => waiting.push(resolve))
    },
    onError: vi.fn(),
    onQuality: vi.fn(),
  })
  const settle = async () => {
    waiting.shift()?.()
    // Gives the router's loop time to go on to its next piece before the test continues.
    await new Promise(setImmediate)
  }
  return { router, fed, settle }
}

it('feeds speech in order, also what comes after a clear while a piece is still fed', async () => {
  const { router, fed, settle } = createRouter()
  router.setEnabled(true)
  router.enqueue(frames(1, 1), false)
  router.enqueue(frames(1, 2), true)
  // Piece 1 is already being fed and can't be recalled; piece 2 is discarded. Piece 3 waits until
  // the feed of piece 1 has settled, so two settles are needed before the drain ends.
  router.clear()
  router.enqueue(frames(1, 3), true)
  const drained = router.drain()
  await settle()
  await settle()
  await drained
  expect(fed).toEqual([1, 3])
})

it('plays an utterance from its beginning or not at all', () => {
  const { router, fed } = createRouter()
  // This piece meets a disabled router, so its utterance counts as torn: 2 and 3 are discarded as
  // its rest, and 3, being the last, clears the way for 4.
  router.enqueue(frames(1, 1), false)
  router.setEnabled(true)
  router.enqueue(frames(1, 2), false)
  router.enqueue(frames(1, 3), true)
  router.enqueue(frames(1, 4), false)
  expect(fed).toEqual([4])
})

it('fills the last frame of a greeting with silence, and refuses half a sample', () => {
  const encode = vi.fn(() => frames(1))
  const encoder = new PcmToOpusEncoder(GREETING_PCM_TO_OPUS_PROFILE, () => ({ encode, close() {} }))
  const spoken = [...encoder.push(new Uint8Array(1000).fill(1)), ...encoder.flush()]
  expect(spoken).toHaveLength(2)
  // 1000 bytes are one frame of 640 and a rest of 360, followed by 280 zeros.
  expect(encode.mock.lastCall).toEqual([new Uint8Array(640).fill(1, 0, 360)])
  encoder.push(new Uint8Array(641))
  expect(() => encoder.flush()).toThrow('incomplete sample')
  expect(batchOpusFramesForHeadset(Array(25).fill(frames(1))).map(one => one.length / 40)).toEqual([
    12, 12, 1,
  ])
})
