import { type ApiReply, type RequestOptions, request, requestWithAbort } from '../request'

/** What a caller may add to an upload. */
export type UploadOptions = Pick<RequestOptions, 'timeout' | 'onUploadProgress' | 'signal'>

export interface DocUploadResult {
  pageCount: number
  recordId: string
}

export type DocLangConfig = Record<string, { nameCN: string; nameEN: string }>

export interface DocTransSubmitRequest {
  recordIds: string[]
  srcLang: string
  targetLang: string
  img: boolean
  pdfCompare: boolean
  modelType: string
  domain?: string
  hotwordBaseId?: string
}

/** A record whose translation was not started; "100004" means too frequent. */
export interface DocTransFailure {
  recordId: string
  failedCode: string
  failedReason: string
}

export type DocTransStatus = 'running' | 'success' | 'failed'

const shownStates: Partial<Record<string, DocTransStatus>> = {
  pending: 'running',
  abnormal: 'failed',
}

/** A task's state as lists and details know it; one that isn't known stays as it is. */
export const shownStatus = (status: string) => shownStates[status] ?? (status as DocTransStatus)

export interface DocTransProgress {
  /** As the service has it, see `shownStatus`. */
  status: string
  /** A whole number as text. */
  progress: string
  [field: string]: unknown
}

export type DocTransProgressMap = Record<string, DocTransProgress>

export interface DocConvertStatus {
  srcConvertStatus: string
  targetConvertStatus: string
}

const post = <Data>(path: string, data: object, options?: Pick<RequestOptions, 'forEveryone'>) =>
  request<ApiReply<Data>>({ ...options, url: `/business/v1/doc/${path}`, method: 'post', data })

export const docTransUploadWithAbort = (data: FormData, options?: UploadOptions) =>
  requestWithAbort<ApiReply<DocUploadResult>>({
    ...options,
    url: '/business/v1/doc/upload',
    method: 'post',
    data,
  })

export const docTransGetLang = () => post<DocLangConfig>('langs', {}, { forEveryone: true })

export const docTransSubmit = (data: DocTransSubmitRequest) =>
  post<DocTransFailure[]>('submit', data)

export const docTransProgress = (data: { recordIds: string[] }) =>
  post<DocTransProgressMap>('batchStatus', data)

export const docTransPdfConvert = (data: { recordId: string }) =>
  post<DocConvertStatus>('submitConvert', data)
