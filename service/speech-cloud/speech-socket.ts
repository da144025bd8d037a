import { boolean, expect, type Fields, number, record, text } from '../fields'
import { INVALID, Refusal } from '../reply'
import { canSpeak } from './catalogue'
import { UNSUPPORTED } from './envelope'
import { type Platform, type Reply, serveRequests } from './requests'
import { readHeadsetEnvelope } from './shell-client'
import { bytesOf, hasSynthesiser, SAMPLE_RATE, type Speech, speak } from './speech'

/** The format in which clients ask for sound; nothing else is offered. */
const codec = { bit: 16, channels: 1, format: 'raw', rate: SAMPLE_RATE }
/** Pages and the headset have their own idea of a frame; the sound is the same. */
const FRAME_SIZES = [106, 40]
/** The speed that the catalogue gives as the usual one. */
const USUAL_SPEED = 50
const FRAME_SAMPLES = SAMPLE_RATE / 5
/** Sound comes four times as fast as it plays. */
const FRAME_PAUSE = 50

export function registerSpeech(speechCloud: Platform) {
  const { accounts, log } = speechCloud.endpoints
  serveRequests(speechCloud, 'tts', {
    type: 'tts',
    success: 'success',
    read: fields => readHeadsetEnvelope(fields, accounts),
    async *answer({ t, param }) {
      const speech = readParam(t, param)
      if (!(await hasSynthesiser())) {
        log('Install espeak-ng to hear speech; until then texts sound as tones.')
      }
      yield* framed(speak(speech))
    },
  })
}

function readParam(t: string, param: Fields): Speech {
  boolean(param, 'savetransrecord')
  record(param, 'extparam')
  const rescodec = record(param, 'rescodec')
  expect(rescodec, codec)
  if (!FRAME_SIZES.includes(number(rescodec, 'framesize')))
    throw new Refusal(INVALID, 'rescodec.framesize is not offered')
  const language = text(param, 'lang')
  if (!canSpeak(language)) throw new Refusal(UNSUPPORTED, `"${language}" can not be spoken`)
  const speed = number(param, 'speed')
  if (!(speed > 0 && speed <= 2 * USUAL_SPEED)) throw new Refusal(INVALID, 'speed is out of range')
  return {
    text: t,
    language,
    // Languages without speech settings are asked for with the user's own factor alone.
    speed: speed > 3 ? speed / USUAL_SPEED : speed,
    voice: text(param, 'voicename'),
  }
}

async function* framed(sounds: AsyncIterable<Int16Array>): AsyncGenerator<Reply> {
  let place = 0
  for await (const samples of sounds) {
    for (let start = 0; start < samples.length; start += FRAME_SAMPLES) {
      const payload = bytesOf(samples.subarray(start, start + FRAME_SAMPLES))
      // Headers differ in length from frame to frame, so the samples begin at odd places too.
      yield { header: { s: `speech-${place++}` }, payload, pause: FRAME_PAUSE }
    }
  }
}
