import type { DocTransStatus, UploadOptions } from '../../foundation/api/documents'
import { type ApiReply, type PagedReply, request, requestWithAbort } from '../../foundation/request'

/** What a PDF is uploaded for, and what made a record. */
export type PdfProcessType = 'DOCUMENT_CONVERT' | 'DOCUMENT_MERGE' | 'DOCUMENT_SPLIT'

export interface FormatConvertRecord {
  recordId: string
  /** Without the ending of the result's file, which is `fileType`. */
  title: string
  fileType: string
  processType: PdfProcessType
  status: DocTransStatus
  progress: number
  pageCount?: number
  fileSize: number
  fileAmount: number
}

interface PdfMergeFile {
  fileId: string
  startPage: number
  endPage: number
  /** The file's place in the result, from 1. */
  sort: number
}

export interface PdfSplitFile {
  fileId: string
  splitMode: 'PAGE_MAX' | 'PAGE_RANGE'
  maxPageCount?: number
  /** Pages and page ranges, such as "5" and "3-8". */
  ranges?: string[]
  outputRange?: string
}

const call = (path: string, data: object) => ({
  url: `/business/v1/doc/${path}`,
  method: 'post',
  data,
})
const post = <Data = unknown>(path: string, data: object) =>
  request<ApiReply<Data>>(call(path, data))

export const fileConvertUploadWithAbort = (form: FormData, options: UploadOptions) =>
  requestWithAbort<ApiReply<{ fileId: string; pageCount: number }>>({
    ...options,
    ...call('convert/upload', form),
  })

export const fileConvertSubmit = (data: { fileId: string }) => post('convert/submit', data)
export const pdfMergeSubmit = (data: { files: PdfMergeFile[] }) => post('merge/submit', data)
export const pdfSplitSubmit = (data: { files: PdfSplitFile[] }) => post('split/submit', data)

export const fileConvertList = (
  data: { pageSize: number; pageNumber: number },
  signal?: AbortSignal,
) => request<PagedReply<FormatConvertRecord>>({ ...call('convert/list', data), signal })
export const fileConvertDetail = (data: { recordId: string }) =>
  post<{ fileUrl: string }>('convert/detail', data)
export const fileConvertDelete = (data: { recordId: string }) => post('convert/delete', data)
export const pdfHandleRetry = (data: { recordId: string }) => post('convert/retry', data)
