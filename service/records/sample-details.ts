/*
 * Fills in the details of sample records when somebody first asks for them, and leaves other
 * records alone. The scene decides what is made: sound with captions, document files, a
 * conversation or a meeting. The returned function starts the work once per owner and record, and
 * later callers wait for the same promise. An interpretation numbered 0 is finished in two steps,
 * the second of which is left to the clock.
 */
import type { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import type { LibraryRecord, RecordContent, RecordLibrary } from './library'
import { keepSource, translationOf } from './sample-documents'
import { linesOf, recordTalk, translated } from './sample-talks'

const ENGLISH = 'en-US'
const CHINESE = 'cmn-Hans-CN'
/** Milliseconds that the newest recording takes to be put together, once somebody looks at it. */
const MERGING = 8000

/**
 * An id such as sample-2-5 gives [2, 5]. Ids of any other form give undefined, which is how
 * `createSampleDetails` tells samples from users' own records.
 */
const numbersOf = ({ recordId }: LibraryRecord) =>
  /^sample-(\d+)-(\d+)$/.exec(recordId)?.slice(1).map(Number)

const conversationScenes = [
  'fyj_session',
  'fyj_tape',
  'fyj_lecture',
  'fyj_assist',
  'fyj_si_telecom',
]

/**
 * Gives the function that completes a sample record when its details are first asked for: sound,
 * captions and documents would take long to make for all of them at once.
 */
export function createSampleDetails(endpoints: Endpoints, library: RecordLibrary, clock: Clock) {
  const making = new Map<string, Promise<void>>()

  async function make(record: LibraryRecord, number: number): Promise<Partial<RecordContent>> {
    const { recordId, scene, content } = record
    if (scene === 'fyj_meeting') return meeting(number)
    if (conversationScenes.includes(scene)) return { content: conversation(number) }
    if (scene === 'doc') {
      await keepSource(endpoints, record, number)
      // A document whose translation didn't succeed gets its source file only, and its content
      // stays unchanged.
      return content.transStatus === 'success' ? translationOf(endpoints, record, number) : {}
    }
    if (scene !== 'simul') return {}
    const { file, transResult } = await recordTalk(number, content)
    endpoints.store.writeFile(recordId, file)
    const sourceAudioUrl = `${endpoints.origin}/files/recordings/${recordId}.wav`
    return { transResult, sourceAudioUrl, status: 'COMPLETE' }
  }

  async function complete(record: LibraryRecord, number: number) {
    library.complete(record, await make(record, number))
    record.isWhole = true
  }

  return async (record: LibraryRecord) => {
    const [kind, number] = numbersOf(record) ?? []
    if (number === undefined || record.isWhole) return
    // The id holds just two numbers, so the owner is added to keep the samples of different users
    // apart.
    const key = `${record.owner} ${kind} ${number}`
    // The promise goes into the map before it is awaited, so calls that arrive while the work is
    // running share it.
    if (!making.has(key)) making.set(key, begin(record, number))
    await making.get(key)
  }

  async function begin(record: LibraryRecord, number: number) {
    // Number 0 first gets its captions and the status PROCESSING, without an audio address. The
    // callback given to the clock with 8000 ms makes the record again and then adds the address
    // and COMPLETE.
    if (record.scene !== 'simul' || number > 0) return complete(record, number)
    const { transResult } = await make(record, number)
    library.complete(record, { transResult, status: 'PROCESSING' })
    clock.after(MERGING, () => complete(record, number))
  }
}

/** The pair of languages turns round in the middle. */
const conversation = (number: number) =>
  linesOf(number).map((line, place) => {
    // Places 0 to 3 and those from 9 on go from English to Chinese, places 4 to 8 the other way.
    const isEnglish = place < 4 || place > 8
    return {
      ...translated(line, isEnglish),
      ...(isEnglish
        ? { srcLang: ENGLISH, targetLang: CHINESE, srcLangCN: '英语', targetLangCN: '中文' }
        : { srcLang: CHINESE, targetLang: ENGLISH, srcLangCN: '中文', targetLangCN: '英语' }),
    }
  })

const attendees = ['Mei', 'Jonas', 'Li Wei']

/**
 * The speakers' ids run 1, 2, 3, 4 and then start again, one more than there are attendees, so id
 * 4 has no entry in `meetingUserInfo`.
 */
const meeting = (number: number) => ({
  meetingLangCodeList: [{ langCode: ENGLISH }, { langCode: CHINESE }],
  meetingUserInfo: attendees.map((userName, id) => ({ id: `${id + 1}`, userName })),
  meetingText: linesOf(number).map(({ english, chinese }, place) => ({
    meetingUserId: `${(place % (attendees.length + 1)) + 1}`,
    attendeeI: 'Guest',
    srcLang: place % 2 ? CHINESE : ENGLISH,
    textList: [
      { langCode: ENGLISH, text: english },
      { langCode: CHINESE, text: chinese },
    ],
  })),
})
