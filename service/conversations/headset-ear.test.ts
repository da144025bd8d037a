import { expect, it } from 'vitest'
import { conversation, packetAt } from '../../native/stand-ins/conversation'
import { encodeSpeech, PACKET_MILLISECONDS, SILENCE } from '../../native/stand-ins/opus.mjs'
import { Interpreter } from '../interpretation/interpreter'
import { HeadsetEar } from './headset-ear'

const PACKET = 320
const languages = { source: 'en-US', target: 'cmn-Hans-CN' }

async function finalsOf(sound: Buffer) {
  const interpreter = new Interpreter(undefined, new HeadsetEar())
  const texts: string[] = []
  for (let start = 0; start + PACKET <= sound.length; start += PACKET) {
    const results = await interpreter.hear(sound.subarray(start, start + PACKET), languages)
    texts.push(...results.filter(({ isFinal }) => isFinal).map(({ text }) => text.trim()))
  }
  return texts
}

const silence = (seconds: number) => Buffer.concat(Array(seconds * 50).fill(SILENCE))

it('understands a sentence of the conversation, but hears none in the silence after it', async () => {
  const { begin, end, text, translation } = conversation[0]!
  const packets = Array.from({ length: (end - begin) / PACKET_MILLISECONDS }, (_, place) =>
    packetAt('farEnd', begin + place * PACKET_MILLISECONDS),
  )
  expect(await finalsOf(Buffer.concat([...packets, silence(20)]))).toEqual([text, translation])
})

it('says of other sound only how long someone spoke', async () => {
  const samples = Buffer.alloc(64_000)
  for (let at = 0; at < samples.length; at += 2) samples.writeInt16LE(4000 * Math.sin(at / 20), at)
  const texts = await finalsOf(Buffer.concat([encodeSpeech(samples), silence(2)]))
  expect(texts).toEqual(['(Someone spoke for 2 seconds.)', '（有人说了 2 秒）'])
})
