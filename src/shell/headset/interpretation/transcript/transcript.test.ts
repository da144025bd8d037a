import { beforeEach, expect, it } from 'vitest'
import type { AiSimulTranscriptUpdate } from '../route/route-reply'
import { TranscriptAssembler } from './transcript-assembler'
import { type Patch, TranscriptPublisher } from './transcript-publisher'

const languages = { sourceLang: 'en-US', targetLang: 'cmn-Hans-CN' }
let transcript: TranscriptAssembler
let publisher: TranscriptPublisher
let patches: Patch[]

beforeEach(() => {
  transcript = new TranscriptAssembler()
  patches = []
  publisher = new TranscriptPublisher(transcript, patch => patches.push(patch))
})

const take = (change: Partial<AiSimulTranscriptUpdate>, pair = languages) =>
  transcript.ingest(
    { side: 'remote', type: 'iat', text: 'a', final: false, segmentStart: false, ...change },
    pair,
  )
const items = () => {
  publisher.publish(true)
  return publisher.published.transcriptItems
}
const texts = () => items().map(({ sourceText, translatedText }) => [sourceText, translatedText])

it('drops what comes late or twice, but no beginning of a paragraph', () => {
  expect(take({ final: true, textSerial: 7 })).toBe(true)
  expect(take({ final: true, textSerial: 5 })).toBe(false)
  expect(take({ final: true, textSerial: 7 })).toBe(false)
  expect(take({ final: true, textSerial: 5, segmentStart: true, segmentSerial: [5, 5] })).toBe(true)
  transcript.resetTransportState()
  expect(take({ textSerial: 4 })).toBe(true)
  expect(take({ textSerial: 3 })).toBe(false)
  expect(take({ textSerial: 3, final: true })).toBe(true)
  expect(take({ textSerial: 0, text: 'b' })).toBe(true)
  expect(take({ textSerial: 0, text: 'b' })).toBe(false)
})

it('orders the turns of both sides by their first words, after a greeting that was begun before', () => {
  const greeting = transcript.reserveOrder()
  take({ text: 'Hello' })
  take({ side: 'local', text: '你好' })
  take({ type: 'its', text: '您好' })
  transcript.append(
    {
      kind: 'greeting',
      side: 'local',
      ...languages,
      sourceText: 'I',
      translatedText: 'O',
      sourceFinal: true,
      translatedFinal: true,
    },
    greeting,
  )
  expect(texts()).toEqual([
    ['I', 'O'],
    ['Hello', '您好'],
    ['你好', ''],
  ])
})

it('keeps what was being said, and its order, when a new connection counts anew', () => {
  take({ text: 'Hello. ', final: true, textSerial: 40 })
  take({ text: 'How a', textSerial: 41 })
  transcript.resetTransportState()
  for (const [place, text] of ['New. ', 'Next. '].entries()) {
    const textSerial = place + 1
    const segmentSerial = [textSerial, textSerial] as const
    take({ text, final: true, textSerial, segmentStart: true, segmentSerial })
  }
  expect(texts()).toEqual([
    ['Hello. How a', ''],
    ['New.', ''],
    ['Next.', ''],
  ])
})

it('keeps the languages of earlier turns after a switch', () => {
  take({ text: 'Hello', final: true })
  transcript.forceSegmentation({ local: languages, remote: languages })
  take({ text: 'Bonjour' }, { ...languages, sourceLang: 'fr-FR' })
  expect(items().map(({ sourceLang }) => sourceLang)).toEqual(['en-US', 'fr-FR'])
})

it('tells the windows of each turn that has changed, and of no other', () => {
  for (const text of ['One', 'Two', 'Three']) take({ text, final: true, segmentStart: true })
  const [one, two, three] = items()
  take({ text: ' ' })
  take({ text: 'Three', side: 'local' })
  const [, , , other] = items()
  take({ text: '! Four', final: true })
  take({ text: '', side: 'local' })
  items()
  take({ text: 'Five', final: true, segmentStart: true })
  take({ text: 'Three', side: 'local' })
  items()

  const ended = { turnId: three!.turnId, sourceText: 'Three! Four' }
  expect(patches).toMatchObject([
    { baseRevision: 0, revision: 3, upserts: [one, two, three], removedTurnIds: [] },
    { baseRevision: 3, revision: 5, upserts: [other], removedTurnIds: [] },
    { baseRevision: 5, revision: 7, upserts: [ended], removedTurnIds: [other!.turnId] },
    { baseRevision: 7, revision: 9, upserts: [ended, other, { order: 4, sourceText: 'Five' }] },
  ])
})
