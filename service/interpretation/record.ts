import type { Sentence } from '../../native/stand-ins/meeting'
import type { Endpoints } from '../endpoints'
import { type LibraryRecord, RecordLibrary } from '../records/library'
import { waveFile } from '../wave'
import { Interpreter, type Result } from './interpreter'
import type { InterpretationFrame } from './request'

/** A record of an interpretation while it grows, over however many connections. */
export class InterpretationRecord {
  readonly interpreter: Interpreter
  readonly sound: Buffer[] = []
  /** The end was announced: nothing more may follow. */
  isComplete = false
  private readonly entry: LibraryRecord
  private readonly library: RecordLibrary
  private readonly finals: Result[] = []

  constructor(
    private readonly endpoints: Endpoints,
    readonly owner: string,
    { source, target, title }: InterpretationFrame,
    script?: readonly Sentence[],
  ) {
    this.interpreter = new Interpreter(script)
    this.library = RecordLibrary.of(endpoints.store)
    const content = { srcLang: source, targetLang: target, title, status: 'PROCESSING' }
    this.entry = this.library.add(`user-${owner}`, 'simul', content, { platform: 'PC' })
  }

  get id() {
    return this.entry.recordId
  }

  keep(result: Result) {
    if (result.isFinal) this.finals.push(result)
  }

  /** Puts what there is into the library, at every end of a connection. */
  save() {
    const sound = Buffer.concat(this.sound)
    this.endpoints.store.writeFile(this.id, waveFile(sound))
    const { srcLang, targetLang } = this.entry.content
    const text = (kind: Result['kind']) => this.finals.filter(result => result.kind === kind)
    const translations = text('its')
    const ps = text('iat').map((result, place) => ({
      bg: result.begin,
      srcText: result.text.trim(),
      targetText: translations[place]?.text.trim() ?? '',
    }))
    this.library.update(this.entry, {
      status: 'COMPLETE',
      sourceAudioUrl: `${this.endpoints.origin}/files/recordings/${this.id}.wav`,
      srcText: ps.map(({ srcText }) => srcText).join('\n'),
      targetText: ps.map(({ targetText }) => targetText).join('\n'),
      simulDesc: ps[0]?.srcText ?? '',
      transResult: { res: [{ srcLang, targetLang, ps }] },
    })
  }
}
