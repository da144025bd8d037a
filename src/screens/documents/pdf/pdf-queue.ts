import { reactive } from 'vue'
import { knownFileType } from '../../foundation/document-type'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useUploadQueue } from '../upload/upload-queue'
import { fileConvertUploadWithAbort, type PdfProcessType } from './api'

const TOO_MANY_PAGES = '400010'

const large = { MAX_SIZE_MB: 100, MAX_PAGE: 1000, MAX_CONCURRENT: 2, timeout: 1_200_000 }
const limits = {
  DOCUMENT_CONVERT: {
    MAX_FILES: 1,
    MAX_SIZE_MB: 20,
    MAX_PAGE: 200,
    MAX_CONCURRENT: 1,
    timeout: 300_000,
  },
  DOCUMENT_MERGE: { MAX_FILES: 10, ...large },
  DOCUMENT_SPLIT: { MAX_FILES: 5, ...large },
}

/** The PDF files of one tool. */
export function useFormatConvertUpload(processType: PdfProcessType) {
  const { MAX_PAGE } = limits[processType]
  const queue = useUploadQueue({
    ...limits[processType],
    isAllowed: file => knownFileType(file) === 'pdf',
    refusals: [
      ['count', 'formatConvert.convertCountWarn'],
      ['type', 'formatConvert.formatWarn'],
      ['size', 'formatConvert.sizeWarn'],
      ['name', 'formatConvert.fileNameLengthWarn'],
    ],
    send(form, options) {
      form.append('processType', processType)
      return fileConvertUploadWithAbort(form, options)
    },
    onRefused(code) {
      if (code !== TOO_MANY_PAGES) return false
      const { globalLocaleMsg } = useI18nMessageGlobal()
      toast.error(globalLocaleMsg('formatConvert.uploadPageWarn', { page: MAX_PAGE }))
      return true
    },
  })
  return reactive({ ...queue, MAX_PAGE })
}

export type PdfQueue = ReturnType<typeof useFormatConvertUpload>
