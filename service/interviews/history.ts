import type { BusinessCall } from '../business/call'
import { makeDocx } from '../documents/office'
import { Results } from '../documents/results'
import type { Endpoints } from '../endpoints'
import { filledText, number, texts } from '../fields'
import { GONE, INVALID, ok, Refusal } from '../reply'
import { waveFile } from '../wave'

export interface Turn {
  qaUid: string
  question: string
  /** Milliseconds from the start of the sound. */
  questionStartMs: number
  answer: string
}

export interface StoredInterview {
  sessionUid: string
  owner: string
  scene: string
  startedAt: number
  endedAt: number
  turns: Turn[]
  hasSound: boolean
}

const PATH = '/interview/v1/interview-history'
const LONGEST_NAME = 50

/** The interviews that have been, newest first. */
export class InterviewHistory {
  private readonly kept

  constructor(private readonly endpoints: Endpoints) {
    this.kept = endpoints.store.keep('interviews', () => ({ sessions: [] as StoredInterview[] }))
    endpoints.onReset(() => {
      this.kept.value.sessions = []
    })
    const { business } = endpoints
    business(`${PATH}/sessions`, call => this.list(call))
    business(`${PATH}/detail`, call => ok(this.detail(call)))
    business(`${PATH}/delete`, ({ fields, owner }) => {
      const doomed = texts(fields, 'sessionUids')
      for (const id of doomed) this.find(owner, id)
      const { sessions } = this.kept.value
      this.kept.value.sessions = sessions.filter(({ sessionUid }) => !doomed.includes(sessionUid))
      this.kept.save()
      return ok()
    })
    business(`${PATH}/rename`, ({ fields, owner }) => {
      const name = filledText(fields, 'sessionName')
      if (name.length > LONGEST_NAME) throw new Refusal(INVALID, 'The name is too long')
      this.find(owner, filledText(fields, 'sessionUid')).scene = name
      this.kept.save()
      return ok()
    })
  }

  /** Adds an interview or brings it up to date; a name that the user has given stays. */
  put(interview: StoredInterview, sound?: Buffer) {
    const { sessions } = this.kept.value
    if (sound) this.endpoints.store.writeFile(interview.sessionUid, waveFile(sound))
    const known = sessions.find(({ sessionUid }) => sessionUid === interview.sessionUid)
    if (known) Object.assign(known, interview, { scene: known.scene || interview.scene })
    else sessions.push(interview)
    sessions.sort((one, other) => other.startedAt - one.startedAt)
    this.kept.save()
  }

  all = (): readonly StoredInterview[] => this.kept.value.sessions

  private of = (owner: string) => this.all().filter(session => session.owner === owner)

  private find(owner: string, id: string) {
    const found = this.of(owner).find(({ sessionUid }) => sessionUid === id)
    if (!found) throw new Refusal(GONE, 'The session is gone')
    return found
  }

  private list({ fields, owner }: BusinessCall) {
    const page = number(fields, 'page')
    const pageSize = number(fields, 'pageSize')
    if (page < 1 || pageSize < 1) throw new Refusal(INVALID, 'Pages count from 1')
    const own = this.of(owner)
    const items = own
      .slice((page - 1) * pageSize, page * pageSize)
      .map(({ sessionUid, scene, startedAt, endedAt }) => ({
        sessionUid,
        scene,
        startedAt,
        endedAt,
      }))
    return ok({ total: own.length, page, pageSize, items })
  }

  private detail({ fields, owner }: BusinessCall) {
    const own = this.of(owner)
    const session = this.find(owner, filledText(fields, 'sessionUid'))
    const { sessionUid, scene, startedAt, turns, hasSound } = session
    const place = own.indexOf(session)
    const lines = turns.flatMap(({ question, answer }) => [question, ...answer.split('\n'), ''])
    const { origin } = this.endpoints
    return {
      sessionUid,
      scene,
      startedAt,
      audioUrl: hasSound ? `${origin}/files/recordings/${sessionUid}.wav` : '',
      transcriptDocUrl: Results.of(this.endpoints).publish(
        `${sessionUid}-transcript`,
        'transcript.docx',
        makeDocx([scene, '', ...lines]),
      ),
      turns,
      prevSessionUid: own[place + 1]?.sessionUid ?? '',
      nextSessionUid: own[place - 1]?.sessionUid ?? '',
    }
  }
}
