import { randomUUID } from 'node:crypto'
import { decodeSpeech, PACKET_BYTES } from '../../native/stand-ins/opus.mjs'
import type { Sentence } from '../../native/stand-ins/recording'
import type { Endpoints } from '../endpoints'
import { Interpreter, type Result } from '../interpretation/interpreter'
import { AI_INTERPRETATION, type LibraryRecord, RecordLibrary } from '../records/library'
import { waveFile } from '../wave'
import { HeadsetEar } from './headset-ear'
import type { RouteFrame } from './request'

/** Ten seconds of one side. */
const MIXED_BYTES = 500 * PACKET_BYTES

interface Line {
  /** Where it began, in the conversation's sound. */
  bg: number
  srcText: string
  targetText: string
  /** 1 for the user, 0 for the other party. */
  seq: 0 | 1
  srcLang: string
  targetLang: string
}

/** What one side says in a conversation, over however many connections. */
export class SideRecord {
  readonly id = randomUUID().replaceAll('-', '')
  readonly interpreter: Interpreter
  readonly sound: Buffer[] = []
  readonly lines: Line[] = []
  /** The end was announced: nothing more may follow. */
  isComplete = false
  private heard: Result | undefined

  constructor(
    readonly conversation: ConversationRecord,
    readonly isOtherParty: boolean,
    script?: readonly Sentence[],
  ) {
    this.interpreter = new Interpreter(script, new HeadsetEar())
  }

  /** Recognition and translation of a sentence come one after the other. */
  keep(result: Result, { source, target }: RouteFrame) {
    if (!result.isFinal) return
    if (result.kind === 'iat') {
      this.heard = result
      return
    }
    this.lines.push({
      bg: this.heard?.begin ?? result.begin,
      srcText: this.heard?.text.trim() ?? '',
      targetText: result.text.trim(),
      seq: this.isOtherParty ? 0 : 1,
      srcLang: source,
      targetLang: target,
    })
  }
}

/** The one record that a user finds in the library, though each side has its own at the service. */
export class ConversationRecord {
  readonly sides: SideRecord[] = []
  private entry: LibraryRecord | undefined
  private isMixed = false

  constructor(
    private readonly endpoints: Endpoints,
    readonly owner: string,
    readonly twinRecordId: string,
    private readonly title: string,
  ) {}

  /** Puts what there is into the library, at every end of a connection. */
  save() {
    const lines = this.sides.flatMap(side => side.lines).sort((one, other) => one.bg - other.bg)
    const [first] = lines
    if (!first) return
    const { endpoints } = this
    const library = RecordLibrary.of(endpoints.store)
    const other = lines.find(({ seq }) => seq === 0)
    const [srcLang, targetLang] = other
      ? [other.srcLang, other.targetLang]
      : [first.targetLang, first.srcLang]
    const about = { title: this.title, type: AI_INTERPRETATION, status: 'PROCESSING' }
    this.entry ??= library.add(
      `user-${this.owner}`,
      'simul',
      { srcLang, targetLang, ...about },
      { platform: 'PC' },
    )
    const { entry } = this
    const { recordId } = entry
    if (!this.isMixed && this.sides.every(side => side.isComplete)) {
      this.isMixed = true
      void mix(this.sides).then(sound => {
        endpoints.store.writeFile(recordId, waveFile(sound))
        library.complete(entry, { status: 'COMPLETE' })
      })
    }
    library.update(entry, {
      ...(!this.isMixed && { status: 'PROCESSING' }),
      sourceAudioUrl: `${endpoints.origin}/files/recordings/${recordId}.wav`,
      srcText: lines.map(({ srcText }) => srcText).join('\n'),
      targetText: lines.map(({ targetText }) => targetText).join('\n'),
      simulDesc: first.srcText,
      transResult: {
        res: lines.map(({ srcLang, targetLang, ...line }) => ({ srcLang, targetLang, ps: [line] })),
      },
    })
  }
}

/** Both sides at once, as they were heard; piece by piece, since others are served meanwhile. */
async function mix(sides: readonly SideRecord[]) {
  const sounds = sides.map(({ sound }) => Buffer.concat(sound))
  const length = Math.max(0, ...sounds.map(({ length }) => length))
  const pieces: Buffer[] = []
  for (let start = 0; start < length; start += MIXED_BYTES) {
    pieces.push(sum(sounds.map(sound => decodeSpeech(sound.subarray(start, start + MIXED_BYTES)))))
    await new Promise(setImmediate)
  }
  return Buffer.concat(pieces)
}

function sum(sounds: Buffer[]) {
  const mixed = Buffer.alloc(Math.max(...sounds.map(({ length }) => length)))
  for (const sound of sounds) {
    for (let at = 0; at < sound.length; at += 2) {
      const sum = mixed.readInt16LE(at) + sound.readInt16LE(at)
      mixed.writeInt16LE(Math.max(-32_768, Math.min(32_767, sum)), at)
    }
  }
  return mixed
}
