import type { ServiceEnvelope } from '@/common/speech-cloud-frame'
import { createEnvelope, type Stamp } from './envelope'
import { replaceLogin } from './refused-login'
import { SpeechCloudSocket } from './socket'

type Param = Pick<Stamp, 'token'>

interface Question {
  /** The replies carry it. */
  cid: string
  text: string
  createParam: (stamp: Stamp) => Param
  onSent?: () => void
}

/** A service of the speech cloud that works on texts, one at a time: a new question replaces the one before. */
export class TextService extends SpeechCloudSocket {
  /** What waits for its reply, or for the rest of it. */
  question: Question | undefined
  private envelope: ServiceEnvelope<Param> | undefined
  private isRepeated = false

  ask(question: Question) {
    this.forgetRequest()
    this.question = question
    this.isRepeated = false
    return this.send(question)
  }

  private async send(question: Question) {
    const { cid, text, createParam, onSent } = question
    this.prepare()
    const envelope = await createEnvelope(cid, text, createParam)
    if (this.question !== question) return
    this.envelope = envelope
    this.request(envelope, onSent)
  }

  /**
   * The service has refused the question. Perhaps only its login has ended: then it is asked once
   * more, otherwise it has failed.
   */
  async handleRefusal(fail: () => void) {
    const { question, envelope } = this
    if (!question || !envelope) return
    super.forgetRequest()
    const hasNewLogin = !this.isRepeated && (await replaceLogin(envelope))
    if (this.question !== question) return
    if (!hasNewLogin) return fail()
    this.isRepeated = true
    await this.send(question)
  }

  /** Neither a session nor a token went with the question: whoever grants them is silent, too. */
  get lacksLogin() {
    const { session } = (this.envelope?.c.base.logooninfo ?? {}) as { session?: string }
    return !session && !this.envelope?.c.param.token
  }

  override forgetRequest() {
    this.question = undefined
    super.forgetRequest()
  }
}
