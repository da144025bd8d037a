import { type ApiReply, type PagedReply, type RequestOptions, request } from '../request'
import type { UploadOptions } from './documents'

/** The service sends ids as text or as number; they go back as they came. */
export type Identifier = string | number

/** "IAT": recognition glossary, "ITS": translation glossary of a personal translator device. */
export type GlossaryType = 'IAT' | 'ITS'

export interface TerminologyBase {
  baseId: Identifier
  name: string
  source: string
  target: string
  number?: number
  total?: number
  iatNumber?: number | null
  iatTotal?: number | null
  itsNumber?: number | null
  itsTotal?: number | null
  createTime?: string | number
  updateTime?: string | number
  /** Made for translator devices. */
  transDeviceSpecial?: boolean
  /** Kept by the service's own people: only `true` counts. */
  operationManaged?: boolean
  /** Only `false` counts: the termbase is frozen. */
  available?: boolean
}

export interface TermPair {
  contentId: Identifier
  srcText: string
  targetText?: string | null
}

export interface HotwordConflictTerm {
  srcText: string
  targetText: string
  /** "DATABASE" marks the term that the termbase already holds. */
  source: string
  contentId?: Identifier
  defaultSelected?: boolean
}

/** Terms of an upload that wait for the user's choice. */
export interface HotwordImportPreview {
  importPreview?: boolean
  baseId: Identifier
  normalTerms: Pick<TermPair, 'srcText' | 'targetText'>[]
  conflictGroups: HotwordConflictTerm[][]
  source?: string
  target?: string
  name?: string
}

export interface TermExtractTask {
  recordId: Identifier
  extractStatus: 'pending' | 'running' | 'pending_confirm' | 'completed' | 'failed' | (string & {})
  parseStatus?: string
  /** JSON text with `termsCount`, in the detail of a task. */
  ext_info?: string
  /** JSON text with `baseId` when the task imports into a termbase, in the list of tasks. */
  extInfo?: string
  importPreview?: HotwordImportPreview
  glossaryType?: GlossaryType
}

interface Page {
  pageNumber: number
  pageSize: number
}

/** The list that a term belongs to: a termbase, or one of the two glossaries of a translator device. */
export interface Glossary {
  baseId: Identifier
  glossaryType?: GlossaryType
}

type NewTerm = Pick<TermPair, 'srcText' | 'targetText'>

export interface HotwordImport extends Glossary {
  /** Set when the terms come from an extraction. */
  recordId?: Identifier
  /** The languages and the name belong to a new termbase only. */
  source?: string
  target?: string
  name?: string
  addTerms: NewTerm[]
  updateTerms: (NewTerm & { contentId?: Identifier })[]
}

const UPLOAD_TIMEOUT = 120_000

/** Where a failure is told with the text that is lost. */
type Quiet = Pick<RequestOptions, 'quiet'>

const post = <Reply extends ApiReply>(
  path: string,
  data: object,
  options?: UploadOptions & Quiet,
) => request<Reply>({ ...options, url: `/business/v1/doc/${path}`, method: 'post', data })

const upload =
  <Data>(path: string) =>
  (form: FormData, options?: UploadOptions) =>
    post<ApiReply<Data>>(path, form, { timeout: UPLOAD_TIMEOUT, ...options })

export const queryHotwordBases = (data: Page) =>
  post<PagedReply<TerminologyBase>>('queryHotwordBases', data)

export const createHotwordBase = (data: { name: string; source: string; target: string }) =>
  post('addHotwordBase', data)

/** Makes a termbase of a filled template. */
export const uploadHotwordBase = upload<HotwordImportPreview | null>('uploadHotwordFile')

/** Imports a filled template into a termbase. */
export const batchUpdateHotwordContentByFile = uploadHotwordBase

/** Lets the service find the terms of a document. */
export const uploadHotwordBaseByAI = upload<{ recordId: Identifier }>('extract/upload')

export const cancelHotwordBaseExtract = (data: { recordId: Identifier }) =>
  post('extract/cancel', data)

export const queryHotwordBaseExtractDetail = (data: { recordId: Identifier }) =>
  post<ApiReply<TermExtractTask>>('extract/record', data)

export const queryHotwordBaseExtractList = (data: Page) =>
  post<PagedReply<TermExtractTask>>('extract/list', data)

export const deleteHotwordBases = (data: { baseIds: Identifier[] }) =>
  post('batchDeleteHotwordBases', data)

/** Every term, or those that match the keyword. */
export const exportHotwordBase = (data: Glossary & { keyword?: string }, options?: Quiet) =>
  post<ApiReply<TermPair[]>>('exportHotwordBase', data, options)

export const getHotwordBaseDetailInfo = (data: { baseId: Identifier }) =>
  post<ApiReply<TerminologyBase>>('queryHotwordBase', data)

export const batchDeleteHotwordContent = (data: Glossary & { contentIds: Identifier[] }) =>
  post('batchDeleteHotwordContent', data)

export const updateHotwordBaseInfo = (data: { baseId: Identifier; name: string }) =>
  post('updateHotwordBase', data)

export const submitHotwordImport = (data: HotwordImport) => post('submitHotwordImport', data)

export const addHotwordContent = (data: Glossary & NewTerm) =>
  post<ApiReply<TermPair>>('addHotwordContent', data, { quiet: true })

export const updateHotwordContent = (data: Glossary & TermPair) =>
  post('updateHotwordContent', data, { quiet: true })
