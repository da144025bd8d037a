import { dataOf, request } from '../../foundation/request'
import { post } from '../api'

export interface InterviewHistorySession {
  sessionUid: string
  /** The session's title. */
  scene?: string
  /** Milliseconds since 1970, as is the next. */
  startedAt?: number
  endedAt?: number
}

export interface InterviewHistoryListReply {
  total: number
  /** Counted from 1. */
  page: number
  pageSize: number
  items?: InterviewHistorySession[]
}

export interface InterviewTurn {
  qaUid: string
  question: string
  /** Milliseconds from the start of the sound. */
  questionStartMs?: number
  /** Markdown. */
  answer: string
  candidateAnswer?: string
}

export interface InterviewHistoryDetail {
  sessionUid: string
  scene: string
  startedAt: number
  /** Both empty when there is none. */
  audioUrl: string
  transcriptDocUrl: string
  turns?: InterviewTurn[]
  /** The sessions before and after this one in time; empty at either end. */
  prevSessionUid: string
  nextSessionUid: string
}

const PATH = '/interview-history'

export const getInterviewHistorySessions = (
  page: { page: number; pageSize: number },
  signal?: AbortSignal,
) => post<InterviewHistoryListReply>(`${PATH}/sessions`, page, signal)

export const getInterviewHistoryDetail = (sessionUid: string, signal?: AbortSignal) =>
  post<InterviewHistoryDetail>(`${PATH}/detail`, { sessionUid }, signal)

/** Brings no data when it has been done. */
async function order(path: string, data: object) {
  const url = `/interview/v1${PATH}${path}`
  dataOf(await request({ url, method: 'post', data }))
}

export const deleteInterviewHistorySession = (sessionUids: string[]) =>
  order('/delete', { sessionUids })

export const renameInterviewHistorySession = (sessionUid: string, sessionName: string) =>
  order('/rename', { sessionUid, sessionName })
