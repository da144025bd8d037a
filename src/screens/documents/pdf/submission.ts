import { debouncedAction } from '../../foundation/debounced-action'
import { useI18nMessageGlobal } from '../../foundation/locales'
import type { ApiReply } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import type { PickedFile } from '../upload/picked-file'
import type { PdfQueue } from './pdf-queue'

const SUCCESS = '000000'
const STILL_WORKING = '101003'

/** The text of a failure for the user: the service's own, or that of its code. */
export function failureOf({ code, desc }: ApiReply) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  return code === STILL_WORKING ? globalLocaleMsg('formatConvert.convertingWarn') : desc
}

export function showFailure(message?: string) {
  toast.error(message || useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}

interface Submission {
  /** What the request is about; exactly these leave the list when it has worked. */
  files: PickedFile[]
  send: () => Promise<ApiReply>
}

/** The button that hands the files to the service; without files there is nothing to hand over. */
export function useSubmission(queue: PdfQueue, prepare: () => Submission, onAccepted: () => void) {
  return debouncedAction(
    async () => {
      const { files, send } = prepare()
      if (files.length === 0) {
        return showFailure(useI18nMessageGlobal().globalLocaleMsg('formatConvert.noValidFilesWarn'))
      }
      const reply = await send()
      if (reply.code !== SUCCESS) return showFailure(failureOf(reply))
      for (const file of files) queue.removeUploadFile(file)
      onAccepted()
    },
    { delay: 500, onError: error => showFailure((error as Error).message) },
  ).run
}
