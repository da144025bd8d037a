/**
 * A short conversation of two people, each with one earbud's microphone: the user ("nearEnd") speaks
 * Chinese, the other party ("farEnd") English. `transcript.json` holds who says what from when to when,
 * and its translation; `speech.opus` the sound of it, sentence after sentence, in packets of 40 bytes for
 * 20 milliseconds. `scripts/conversation.mjs` makes both from `script.json`.
 *
 * Whoever receives the packets finds out with `placeOf` which moment of the conversation they are.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { PACKET_BYTES, PACKET_MILLISECONDS, SILENCE } from '../opus.mjs'
import transcript from './transcript.json'

export type ConversationSide = 'nearEnd' | 'farEnd'

export interface ConversationSentence {
  side: ConversationSide
  language: string
  /** Milliseconds from the start. */
  begin: number
  end: number
  text: string
  translation: string
}

export interface Place {
  side: ConversationSide
  /** The moment at which the packet begins. */
  moment: number
}

export const conversation = transcript as readonly ConversationSentence[]

const SILENCE_BETWEEN = 3000
const duration = Math.max(...conversation.map(({ end }) => end)) + SILENCE_BETWEEN

let sides: Record<ConversationSide, Map<number, Buffer>> | undefined
let places: Map<string, Place> | undefined

/** What a side's microphone hears at a moment; the conversation begins again after its end. */
export function packetAt(side: ConversationSide, moment: number) {
  return packets()[side].get(moment % duration) ?? SILENCE
}

/** Absent for what isn't of the conversation, and for the short silences within its sentences. */
export function placeOf(packet: Uint8Array) {
  if (!places) {
    places = new Map()
    const known = Object.entries(packets()).flatMap(([side, packets]) =>
      [...packets].map(([moment, packet]) => ({
        key: packet.toString('latin1'),
        place: { side: side as ConversationSide, moment },
      })),
    )
    const repeated = new Set<string>()
    for (const { key, place } of known) {
      if (places.has(key)) repeated.add(key)
      places.set(key, place)
    }
    for (const key of repeated) places.delete(key)
  }
  return places.get(Buffer.from(packet).toString('latin1'))
}

function packets() {
  if (sides) return sides
  sides = { nearEnd: new Map(), farEnd: new Map() }
  const speech = readFileSync(
    createRequire(import.meta.url).resolve('#stand-ins/conversation/speech.opus'),
  )
  let start = 0
  for (const { side, begin, end } of conversation) {
    for (let moment = begin; moment < end; moment += PACKET_MILLISECONDS) {
      sides[side].set(moment, speech.subarray(start, start + PACKET_BYTES))
      start += PACKET_BYTES
    }
  }
  return sides
}
