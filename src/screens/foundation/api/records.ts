import { buildEnv } from '@/common/build-env'
import { isDesktopApp } from '../bridge'
import { type ApiReply, RefusalError, type RequestOptions, request } from '../request'

/** The record or the favourite that a request names no longer exists. */
export const RECORD_GONE = '408011'

export const isGone = (error: unknown) =>
  error instanceof RefusalError && error.code === RECORD_GONE

/** What records of every scene carry; the scenes add their own fields. */
export interface TranslationRecord {
  recordId: string
  scene: string
  favor: boolean
  /** Set while the record is a favourite. */
  favorId: string
  title: string
  createTime: string
  updateTime: string
  srcLang: string
  targetLang: string
  /** Of interpretation records; 3 is AI interpretation. */
  type?: number
}

/** A record in full, with its neighbours in the list that the request's filter gives. */
export type RecordDetail<Rec = TranslationRecord> = Rec & {
  preRecordId?: string
  nextRecordId?: string
}

export type FavorDetail<Rec = TranslationRecord> = Rec & {
  preFavorId?: string
  nextFavorId?: string
}

export interface RecordListReply<Rec = TranslationRecord> extends ApiReply<Rec[]> {
  total?: number
}

export interface RecordSearchParams {
  pageSize: number
  searchKey?: string
  /** The last record that is already shown; empty for the first page. */
  recordId?: string
  /** The same for favourites. */
  favorId?: string
  /** Milliseconds since 1970, as text; empty for no limit. */
  createTimeStart?: string
  createTimeEnd?: string
  platform?: string[]
  deviceId?: string
  type?: number[]
}

export interface RecordRequestOptions extends Omit<RequestOptions, 'url' | 'method' | 'data'> {
  /** "ai-simul" asks for the records of AI interpretation. */
  variant?: string
}

type RecordFilter = Partial<RecordSearchParams>

export interface DeleteRecordParams {
  recordIds: string[]
  platform?: string[]
  deviceId?: string
  scene?: string
}

export interface FavorRecordParams {
  recordId: string
  /** Of a photo translation: the whole record, or one sentence of it. */
  type?: 'FULL' | 'PART'
  itemId?: string | number
  scene?: string
  deviceId?: string
}

export interface SimulExportRequest {
  recordId?: string
  favorId?: string
  type:
    | 'export_source_audio_type'
    | 'export_bilingual_text_type'
    | 'export_call_bilingual_text_type'
}

/** The content of one finished translation. */
export interface TextRecordParams {
  /** One code; "lang-Auto" when the language is detected. */
  srcLang: string[]
  /** The detected language, once there is one. */
  recogLangs: string[] | null
  targetLang: string
  srcText: string
  targetText: string
}

export interface TextFeedback extends TextRecordParams {
  /** What the first rating was answered with; null for the first one. */
  feedbackId: string | null
  deviceId: 'default'
  userId?: string
  platform: 'web'
  industry: 'common'
  /** 0 rating withdrawn, 1 like, 2 dislike. */
  feedbackStatus: 0 | 1 | 2
  feedbackType: string
  feedback: string
  suggestion: string
  termExplanationResult?: string
  polishResult?: string
}

export interface UserSetting {
  key: string
  value: string
}

type Operation = 'RecordList' | 'FavorList' | 'RecordDetail' | 'FavorDetail'

const aiSimulPaths: Record<Operation, string> = {
  RecordList: 'querySimulRecordList',
  FavorList: 'webCallSimulFavorList',
  RecordDetail: 'querySimulRecordDetail',
  FavorDetail: 'querySimulFavorDetail',
}

/** How the paths name a record type; a type that is not listed means all. */
const scenes = new Map([
  ['text', 'Text'],
  ['audio', 'Audio'],
  ['simul', 'Simul'],
  ['ocr', 'Ocr'],
  ['doc', 'Doc'],
])

const deviceScenes = new Map([
  ['fyj_voice', 'FyjVoice'],
  ['fyj_session', 'FyjSession'],
  ['fyj_ocr', 'FyjOcr'],
  ['fyj_tape', 'FyjTape'],
  ['fyj_lecture', 'FyjLecture'],
  ['fyj_assist', 'FyjAssist'],
  ['fyj_meeting', 'FyjMeeting'],
  ['fyj_si_telecom', 'FyjSiTelecom'],
])

const isDevice = (platform: string) => platform === 'device'
const isAiSimul = (options?: RecordRequestOptions) => options?.variant === 'ai-simul'

function recordPath(
  operation: Operation,
  platform: string,
  type: string,
  options?: RecordRequestOptions,
) {
  if (isAiSimul(options)) return aiSimulPaths[operation]
  const scene = isDevice(platform)
    ? (deviceScenes.get(type) ?? 'FyjSession')
    : (scenes.get(type) ?? '')
  return `web${scene}${operation}`
}

function businessCall(path: string, data: object, options: RecordRequestOptions = {}) {
  const { variant, ...rest } = options
  const call: RequestOptions = { ...rest, url: `/business/v1/${path}`, method: 'post', data }
  if (isAiSimul(options)) {
    call.headers = { 'x-platform': isDesktopApp ? 'PC' : 'Web', ...rest.headers }
  }
  return call
}

type RecordArguments<Params> = [
  platform: string,
  type: string,
  params: Params,
  options?: RecordRequestOptions,
]

async function read<Reply extends ApiReply>(
  operation: Operation,
  ...[platform, type, params, options]: RecordArguments<object>
): Promise<Reply> {
  const path = recordPath(operation, platform, type, options)
  const reply = await request<Reply>(businessCall(path, params, options))
  dropNulls(reply)
  return reply
}

/** The service sends null for what a record doesn't have: readers expect no such field. */
function dropNulls(part: object) {
  for (const [name, value] of Object.entries(part)) {
    if (value === null) Reflect.deleteProperty(part, name)
    else if (typeof value === 'object') dropNulls(value)
  }
}

export const fetchRecordList = <Rec = TranslationRecord>(
  ...list: RecordArguments<RecordSearchParams>
) => read<RecordListReply<Rec>>('RecordList', ...list)

export const fetchFavorList = <Rec = TranslationRecord>(
  ...list: RecordArguments<RecordSearchParams>
) => read<RecordListReply<Rec>>('FavorList', ...list)

export const fetchRecordDetail = <Rec = TranslationRecord>(
  ...record: RecordArguments<RecordFilter & { recordId: string }>
) => read<ApiReply<RecordDetail<Rec>>>('RecordDetail', ...record)

export const fetchFavorDetail = <Rec = TranslationRecord>(
  ...record: RecordArguments<RecordFilter & { favorId: string }>
) => read<ApiReply<FavorDetail<Rec>>>('FavorDetail', ...record)

export const deleteRecordApi = (
  platform: string,
  params: DeleteRecordParams,
  options?: RecordRequestOptions,
) =>
  request(
    businessCall(isDevice(platform) ? 'deleteFyjRecordById' : 'deleteRecordById', params, options),
  )

export const createFavorRecord = (
  platform: string,
  params: FavorRecordParams,
  options?: RecordRequestOptions,
) =>
  request<ApiReply<{ favorId: string } | null>>(
    businessCall(
      isDevice(platform) ? 'createFyjFavorRecord' : 'createFavorRecord',
      params,
      options,
    ),
  )

export const batchDeleteFavorRecord = (
  params: { favorIds: string[] },
  options?: RecordRequestOptions,
) => request(businessCall('batchDeleteFavorRecord', params, options))

/** A successful answer without a link means that there is nothing to export. */
type ExportReply = ApiReply<{ downloadLink?: string } | null>

export const exportSimulRecordText = (params: SimulExportRequest, options?: RecordRequestOptions) =>
  request<ExportReply>(businessCall('exportSimulRecordText', params, options))

export const exportFavorRecordText = (params: SimulExportRequest, options?: RecordRequestOptions) =>
  request<ExportReply>(businessCall('exportFavorRecordText', params, options))

/** What every record that this program creates tells about its origin. */
const origin = {
  bizId: buildEnv.AI_PLATFORM_BIZID,
  endpoint: { platform: 'Web', sysid: 'default', sysver: 'default' },
}

type RecordIdReply = ApiReply<{ recordId: string } | null>

export const createWebTextTranRecrod = (params: TextRecordParams) =>
  request<RecordIdReply>(businessCall('webCreateTextRecord', { ...origin, ...params }))

export const updateWebTextTranRecrod = (params: TextRecordParams & { recordId: string }) =>
  request<RecordIdReply>(businessCall('webUpdateTextRecord', params))

/** The new ids come in the order of the records. */
export const batchSyncWebTextTranRecord = (
  records: readonly (TextRecordParams & { recordId: string })[],
) =>
  request<ApiReply<{ recordIds?: string[] } | null>>(
    businessCall('webBatchCreateTextRecord', { ...origin, records }),
  )

export const textTranFeedback = (feedback: TextFeedback) =>
  request<ApiReply<{ feedbackId: string } | null>>(businessCall('webTextFeedback', feedback))

/** A key that was never set may be missing from the answer. */
export const fetchUserTransConfig = (params: { settingKeys: string[] }) =>
  request<ApiReply<UserSetting[] | null>>(businessCall('user/querySettings', params))

export const updateUserTransConfig = (params: { settings: UserSetting[] }) =>
  request(businessCall('user/updateSettings', params))
