import { newId } from '@/common/new-id'
import { LOGON_FAILED, requestBase, type ServiceEnvelope } from '@/common/speech-cloud-frame'
import { buildAuth } from '../../foundation/speech-cloud/service-auth'
import { useUserStore } from '../../foundation/user-store'

/** How often the explanation or the polish of a record may be made again. */
export const AI_ASSIST_REGENERATE_LIMIT = 3
/** The record has no generation left. */
export const RECORD_LIMIT = '411001'

/** "connecting" until the service is reached, "streaming" while text arrives. */
export type AiAssistStatus = 'idle' | 'connecting' | 'streaming' | 'success' | 'error' | 'aborted'

export type PolishStyle = 'academic' | 'formal' | 'concise' | 'colloquial'

export interface AiAssistParam {
  action: 'term' | 'polish'
  recordId: string
  sourceText: string
  targetText: string
  sourceLang: string
  targetLang: string
  style?: PolishStyle
  /** Why the result before was not good enough. */
  feedbackTags: string[]
}

export const genTraceId = newId

/** The request of one run, with the login as it is now. */
export function buildAIAssistEnvelope(
  param: AiAssistParam,
  ids: { cid: string; traceId: string },
): ServiceEnvelope<AiAssistParam> {
  const { workspace } = useUserStore()
  return {
    type: 'init',
    cid: ids.cid,
    c: {
      base: {
        ...requestBase({ ...buildAuth(), traceid: ids.traceId }, 'Web'),
        enterpriseId: workspace?.enterpriseId,
        pver: '1.0',
        df: 'web',
      },
      param,
    },
  }
}

/** The catalogue's names of the errors that the service tells by code. */
const errors: Record<string, string> = {
  '070004': 'tokenExpired',
  [LOGON_FAILED]: 'logonFailed',
  '001021': 'emptyText',
  '001022': 'invalidParam',
  '001024': 'sensitive',
  [RECORD_LIMIT]: 'recordLimit',
  '130005': 'serviceUnavailable',
}

export const POLISH_ERROR_I18N = errors
export const TERM_ERROR_I18N = { ...errors, '001023': 'saveFailed' }
