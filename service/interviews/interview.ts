import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { interviewSound, interviewTranscript } from '../../native/stand-ins/interview'
import type { Sentence } from '../../native/stand-ins/recording'
import type { Fields } from '../fields'
import { RecordingEar } from '../interpretation/ear'
import { Interpreter, type Result } from '../interpretation/interpreter'
import { PIECE } from '../interpretation/recording-finder'
import { piecesOf } from '../pieces'
import { type AnswerLanguage, answerTo } from './answers'
import { pointsOf } from './framework'
import type { Turn } from './history'

export interface AnswerSteer {
  /** What is answered in place of the packaged text. */
  text?: string
  /** Milliseconds before an answer begins, and between its pieces. */
  thinking?: number
  pause?: number
}

const THINKING = 500
const PAUSE = 40
/** Characters in a piece of an answer. */
const LENGTH = 10

const knownSpeech = { sound: interviewSound, transcript: interviewTranscript }

interface Answer {
  qaId: string
  isOver: boolean
}

/** One interview, over however many connections: what is heard, asked and answered. */
export class Interview {
  readonly id = randomUUID()
  readonly startedAt = Date.now()
  readonly sound: Buffer[] = []
  readonly turns: Turn[] = []
  /** Carries the events to whoever is connected. */
  tell: (event: Fields) => void = () => {}
  private readonly interpreter: Interpreter
  private readonly points: string[]
  private seq = 0
  private isAsking = false
  private current: Answer | undefined

  constructor(
    readonly owner: string,
    public language: AnswerLanguage,
    background: string,
    private readonly steer: () => AnswerSteer,
    private readonly script?: readonly Sentence[],
  ) {
    this.interpreter = new Interpreter(script, new RecordingEar(knownSpeech))
    this.points = pointsOf(background)
  }

  async hear(pcm: Buffer) {
    this.sound.push(pcm)
    for (let start = 0; start < pcm.length; start += PIECE) {
      const piece = pcm.subarray(start, start + PIECE)
      for (const result of await this.interpreter.hear(piece, this.languages))
        this.recognise(result)
    }
  }

  /** No more sound comes for now. */
  pause() {
    for (const result of this.interpreter.finish(this.languages)) this.recognise(result)
  }

  cancel(reason: string, qaId = this.current?.qaId) {
    const answer = this.current
    if (!answer || answer.isOver || answer.qaId !== qaId) return
    answer.isOver = true
    this.tell({ type: 'answer_cancelled', qaId, reason })
  }

  get soundLength() {
    return this.sound.reduce((sum, { length }) => sum + length, 0)
  }

  private get languages() {
    const source = this.language === 'zh' ? 'cmn-Hans-CN' : 'en-US'
    return { source, target: 'cmn-Hans-CN' }
  }

  private recognise({ kind, text: spoken, isFinal, begin }: Result) {
    if (kind !== 'iat') return
    const text = spoken.trim()
    const asks = this.isQuestion(text)
    if (asks && !this.isAsking) this.seq += 1
    this.isAsking = asks && !isFinal
    const seq = asks ? this.seq : 0
    this.tell({
      type: isFinal ? 'transcription' : 'asr_partial',
      text,
      segment_id: `${begin}`,
      speaker: 0,
      seq,
    })
    if (isFinal && asks) void this.answer(text, seq, begin)
  }

  /** Questions get a number; of unknown speech nobody can tell what it is, so that it gets one too. */
  private isQuestion(text: string) {
    if (/^[(（]/.test(text)) return true
    const sentences = this.script ?? interviewTranscript
    return sentences.some(
      sentence => /[?？]$/.test(sentence.text) && sentence.text.startsWith(text),
    )
  }

  private async answer(question: string, seq: number, questionStartMs: number) {
    const { thinking = THINKING, pause = PAUSE, text: ordered } = this.steer()
    this.cancel('new_question')
    const answer: Answer = { qaId: randomUUID(), isOver: false }
    this.current = answer
    const { qaId } = answer
    const point = this.points[(seq - 1) % Math.max(1, this.points.length)]
    const text = ordered ?? answerTo(question, this.language, point)
    const turn: Turn = { qaUid: qaId, question, questionStartMs, answer: '' }
    this.turns.push(turn)

    await wait(thinking)
    if (answer.isOver) return
    this.tell({ type: 'answer_start', qaId, question, modelName: 'Local', seq })
    for (const delta of piecesOf(text, LENGTH)) {
      turn.answer += delta
      this.tell({ type: 'answer_chunk', qaId, delta })
      await wait(pause)
      if (answer.isOver) return
    }
    answer.isOver = true
    this.tell({ type: 'answer_done', qaId, answer: text })
  }
}
