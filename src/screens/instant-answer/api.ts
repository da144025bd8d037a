import { type ApiReply, dataOf, request } from '../foundation/request'

export const retryReasons = ['not_match_context', 'missing_info', 'not_factual'] as const
/** Why a framework is to be made again. */
export type RetryReason = (typeof retryReasons)[number]

export interface SessionContextDraft {
  /** "PARSED" and "CONFIRMED": the draft is ready. Others than these three: it is still being made. */
  status: 'PARSED' | 'CONFIRMED' | 'FAILED' | (string & {})
  draftText?: string
  parseError?: string
}

export interface InterviewSession {
  sessionId: string
  /** The path of the session's socket; whoever knows it is let in. */
  wsPath: `/${string}`
}

/** The data of a reply; one without data is no success either. */
export async function post<Data extends object>(path: string, data: object, signal?: AbortSignal) {
  const reply = await request<ApiReply<Data | null>>({
    url: `/interview/v1${path}`,
    method: 'post',
    data,
    signal,
  })
  const found = dataOf(reply)
  if (!found) throw new Error()
  return found
}

export const checkSensitiveWord = (text: string, signal?: AbortSignal) =>
  post<{ passed: boolean; allMatches?: string[] }>('/sensitive-word/check', { text }, signal)

export const createSessionContext = (rawText: string, signal?: AbortSignal) =>
  post<{ contentId: string }>('/session-context/create', { rawText }, signal)

export const querySessionContext = (contentId: string, signal?: AbortSignal) =>
  post<SessionContextDraft>('/session-context/query', { contentId }, signal)

export const retrySessionContext = (
  content: { contentId: string; reason: RetryReason },
  signal?: AbortSignal,
) =>
  post<{ contentId: string; remainingRetries: number }>('/session-context/retry', content, signal)

export const confirmSessionContext = (
  content: { contentId?: string; confirmedText: string },
  signal?: AbortSignal,
) => post<{ profileId?: string }>('/session-context/confirm', content, signal)

export const createInterviewSession = (
  session: { language: 'zh-CN' | 'en-US'; profileId: string },
  signal?: AbortSignal,
) => post<InterviewSession>('/sessions', session, signal)
