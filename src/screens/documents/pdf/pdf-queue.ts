import { reactive } from 'vue'
import { getFileType, knownFileType } from '../../foundation/document-type'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { MAX_NAME_LENGTH, useUploadQueue } from '../upload/upload-queue'
import { fileConvertUploadWithAbort, type PdfProcessType } from './api'

const TOO_MANY_PAGES = '400010'

export interface FormatConvertUploadOptions {
  processType: PdfProcessType
  MAX_FILES: number
  MAX_SIZE_MB: number
  MAX_PAGE: number
  MAX_CONCURRENT: number
  /** Milliseconds for one upload. */
  timeout: number
}

/** The PDF files of one tool. */
export function useFormatConvertUpload(options: FormatConvertUploadOptions) {
  const { processType, MAX_FILES, MAX_SIZE_MB, MAX_PAGE, MAX_CONCURRENT, timeout } = options
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const refusal = (type: 'error' | 'warning', key: string, values: object) => () => ({
    type,
    message: globalLocaleMsg(`formatConvert.${key}`, { ...values }),
  })

  const { state, ...queue } = useUploadQueue({
    MAX_FILES,
    MAX_SIZE_MB,
    MAX_CONCURRENT,
    isAllowed: file => knownFileType(file) === 'pdf',
    refusals: [
      ['count', refusal('warning', 'convertCountWarn', { count: MAX_FILES })],
      ['type', refusal('error', 'formatWarn', {})],
      ['size', refusal('error', 'sizeWarn', { size: MAX_SIZE_MB })],
      ['name', refusal('error', 'fileNameLengthWarn', { max_name_length: MAX_NAME_LENGTH })],
    ],
    send(file, uploadOptions) {
      const form = new FormData()
      form.append('file', file.content, file.name)
      form.append('fileType', getFileType(file))
      form.append('processType', processType)
      return fileConvertUploadWithAbort(form, { ...uploadOptions, timeout })
    },
    read: ({ pageCount, fileId }) => ({ page: pageCount, fileId }),
    onRefused(code) {
      if (code !== TOO_MANY_PAGES) return false
      toast.error(globalLocaleMsg('formatConvert.uploadPageWarn', { page: MAX_PAGE }))
      return true
    },
  })
  return reactive({ ...queue, MAX_PAGE, state })
}

export type PdfQueue = ReturnType<typeof useFormatConvertUpload>
