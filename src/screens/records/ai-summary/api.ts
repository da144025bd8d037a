import { type ApiReply, request } from '../../foundation/request'

const SUMMARY_PATH = '/business/v1/ai-summary/ws-link'
const AI_SUMMARY_HEADERS = { 'x-platform': 'PC' }
const CONFIG_KEY = 'AI-SUMMARY-FEEDBACK-CONFIG'

export interface AiSummaryQueryResult {
  /** "PROCESSING" while the service is still writing. */
  status?: string
  /** The summary in Markdown, or why there can't be one. */
  result?: unknown
  invalidSummary?: boolean
  summaryId?: unknown
  target?: string
  recordBenefitUsed?: unknown
}

/** Why a summary is to be made again. */
export interface AiSummaryFeedbackOption {
  desc: string
  feedbackTag: string
}

const post = <Data>(url: string, data?: object, headers?: Record<string, string>) =>
  request<ApiReply<Data | null>>({ url, method: 'post', data, headers })

/** Where a summary can be asked for. */
export const fetchAiSummaryWebSocketLink = () =>
  post<{ wsPath?: string }>(SUMMARY_PATH, undefined, AI_SUMMARY_HEADERS)

export const fetchAiSummary = (params: { summaryId: string; recordId: string }) =>
  post<AiSummaryQueryResult>('/business/v1/queryAiSummary', params, AI_SUMMARY_HEADERS)

export const exportAiSummary = (params: {
  summaryId: string
  fileType: 'docx'
  recordId: string
}) => post<{ link?: string }>('/business/v1/exportAiSummary', params, AI_SUMMARY_HEADERS)

export const fetchAiSummaryFeedbackConfig = () =>
  post<{ [CONFIG_KEY]?: Partial<AiSummaryFeedbackOption>[] }>('/business/v1/queryConfig', {
    settingKey: CONFIG_KEY,
  })
