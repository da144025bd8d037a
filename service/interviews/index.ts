import { randomUUID } from 'node:crypto'
import type { Sentence } from '../../native/stand-ins/recording'
import type { Endpoints } from '../endpoints'
import { choice, type Fields, text } from '../fields'
import { ok } from '../reply'
import { serveAnswers } from './connection'
import { sessionContexts } from './contexts'
import { InterviewHistory, type StoredInterview } from './history'
import { type AnswerSteer, Interview } from './interview'

const PATH = '/interview/answers'

/** Prepares for an interview, listens to it, answers its questions, and keeps it. */
export function interviews(endpoints: Endpoints) {
  const contexts = sessionContexts(endpoints)
  const history = new InterviewHistory(endpoints)
  /** By the ticket in the socket's address, which is the client's only credential. */
  const open = new Map<string, Interview>()
  const refusals: string[] = []
  let script: readonly Sentence[] | undefined
  let steer: AnswerSteer = {}
  endpoints.onReset(() => {
    open.clear()
    refusals.length = 0
    script = undefined
    steer = {}
  })

  endpoints.business('/interview/v1/sessions', ({ fields, owner }) => {
    const language = choice(fields, 'language', ['zh-CN', 'en-US']) === 'zh-CN' ? 'zh' : 'en'
    const background = contexts.confirmed(owner, text(fields, 'profileId'))
    const interview = new Interview(owner, language, background, () => steer, script)
    const ticket = randomUUID()
    open.set(ticket, interview)
    return ok({ sessionId: interview.id, wsPath: `${PATH}?ticket=${ticket}` })
  })

  endpoints.socket(PATH, (socket, { query }) => {
    const ticket = query.get('ticket') ?? ''
    const interview = open.get(ticket)
    if (!interview) return socket.close(1008)
    serveAnswers(socket, interview, {
      save: () => keep(history, interview),
      ended: () => open.delete(ticket),
      refused(reason) {
        refusals.push(reason)
        endpoints.log(`Refused ${PATH}: ${reason}`)
      },
    })
  })

  return {
    /** How long the service thinks about a text before its framework is ready. */
    parseTime: contexts.parseTime,
    /** What will be heard in the next sessions, with times from their start. */
    say(sentences: readonly Sentence[]) {
      script = sentences
    },
    /** How the next questions are answered. */
    answer(next: AnswerSteer) {
      steer = next
    },
    /** Sends an event to every session that is connected. */
    tell(event: Fields) {
      for (const interview of open.values()) interview.tell(event)
    },
    /** Puts a past interview into the history of a user. */
    add(userid: string, interview: Partial<StoredInterview> = {}, sound?: Buffer) {
      const sessionUid = randomUUID()
      const now = Date.now()
      const times = { startedAt: now - 60_000, endedAt: now }
      const basis = { sessionUid, owner: `user-${userid}`, scene: 'Interview', turns: [], ...times }
      history.put({ ...basis, hasSound: sound !== undefined, ...interview }, sound)
      return sessionUid
    },
    history: history.all,
    /** Why connections were cut. */
    refusals: () => refusals,
  }
}

function keep(history: InterviewHistory, interview: Interview) {
  const { id, owner, startedAt, turns, soundLength } = interview
  if (soundLength === 0) return
  history.put(
    {
      sessionUid: id,
      owner,
      scene: turns[0]?.question ?? '',
      startedAt,
      endedAt: Date.now(),
      turns,
      hasSound: true,
    },
    Buffer.concat(interview.sound),
  )
}
