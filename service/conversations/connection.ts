import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { encodeSpeech, PACKET_BYTES } from '../../native/stand-ins/opus.mjs'
import type { Fields } from '../fields'
import type { Result } from '../interpretation/interpreter'
import { GONE, INVALID, Refusal } from '../reply'
import { canSpeak } from '../speech-cloud/catalogue'
import { FrameConnection } from '../speech-cloud/frame-connection'
import type { Logins } from '../speech-cloud/shell-client'
import { bytesOf, speak } from '../speech-cloud/speech'
import type { SideRecord } from './conversation-record'
import { type RouteFrame, readRouteFrame } from './request'

const USUAL_SPEED = 50
/** Speech comes four times as fast as it plays. */
const SPOKEN_PACKETS = 10
const SPEECH_PAUSE = 50

export interface Desk {
  logins: Logins
  open(frame: RouteFrame): SideRecord
  refused(reason: string): void
}

/** One connection of one side of a conversation. */
export class Connection extends FrameConnection {
  record: SideRecord | undefined
  /** Counts what was said over this connection. */
  private serial = 1
  private readonly session = randomUUID()
  private speaking: Promise<void> = Promise.resolve()
  private isEnding = false

  constructor(
    socket: WebSocket,
    private readonly desk: Desk,
  ) {
    super(socket, desk.refused)
  }

  override send(header: Fields, payload?: Buffer) {
    super.send({ s: this.session, ...header }, payload)
  }

  protected save() {
    this.record?.conversation.save()
  }

  protected async take(header: Fields, sound: Buffer) {
    const frame = readRouteFrame(header, sound, this.desk.logins)
    const { record } = this
    if (!record) return this.shakeHands(frame)
    if (record.isComplete) throw new Refusal(GONE, 'The record is complete')

    if (frame.sound.length > 0) {
      record.sound.push(Buffer.from(frame.sound))
      this.answer(record, frame, await record.interpreter.hear(frame.sound, frame))
    }
    if (frame.isLast) this.answer(record, frame, record.interpreter.finish(frame))
    if (frame.type !== 'close') return
    this.isEnding = true
    if (frame.endsRecord) record.isComplete = true
    this.send({ t: 'ctr', recordid: record.id, l: true })
    this.save()
  }

  private shakeHands(frame: RouteFrame) {
    if (frame.type !== 'data' || frame.isLast || frame.sound.length > 0)
      throw new Refusal(INVALID, 'A connection begins with an empty frame')
    const record = this.desk.open(frame)
    this.record = record
    this.send({ t: 'ctr', recordid: record.id })
    // The last connection may have broken in mid-sentence; this one goes on with what follows.
    for (const result of record.interpreter.finish(frame)) record.keep(result, frame)
  }

  private answer(record: SideRecord, frame: RouteFrame, results: Result[]) {
    for (const result of results) {
      const times = [result.begin, result.end]
      const { serial } = this
      record.keep(result, frame)
      this.send({
        t: result.kind,
        r: result.text,
        pgs: result.isFinal,
        segmentstart: result.segmentStart,
        textserial: serial,
        ...(result.segmentStart && { segmentserial: [serial, serial] }),
        ...(result.kind === 'iat' ? { iatresulttime: times } : { itsrinfo: { itsreqtim: times } }),
      })
      if (result.kind !== 'its' || !result.isFinal) continue
      this.serial += 1
      if (!frame.isLast) this.speaking = this.speaking.then(() => this.speak(result.text, frame))
    }
  }

  /** Speaks a translation, as long as somebody listens. */
  private async speak(text: string, { target, speed, voice }: RouteFrame) {
    if (!canSpeak(target)) return
    const sounds: Buffer[] = []
    const speech = { text, language: target, speed: speed / USUAL_SPEED || 1, voice }
    for await (const sound of speak(speech)) sounds.push(bytesOf(sound))
    const packets = encodeSpeech(Buffer.concat(sounds))
    const length = SPOKEN_PACKETS * PACKET_BYTES
    for (let start = 0; start < packets.length; start += length) {
      if (this.isEnding || this.socket.readyState !== this.socket.OPEN) return
      const end = start + length
      this.send({ t: 'tts', l: end >= packets.length }, packets.subarray(start, end))
      await wait(SPEECH_PAUSE)
    }
  }
}
