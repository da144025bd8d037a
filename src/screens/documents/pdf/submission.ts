import { useAuthDialog } from '../../foundation/auth-dialog'
import { debouncedAction } from '../../foundation/debounced-action'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, dataOf, RefusalError } from '../../foundation/request'
import { isSignedIn } from '../../foundation/signed-in'
import type { PickedFile } from '../upload/picked-file'
import type { PdfQueue } from './pdf-queue'

const STILL_WORKING = '101003'

/** Says why a PDF tool doesn't begin. */
export function showToolFailure(error: unknown) {
  const isStillWorking = error instanceof RefusalError && error.code === STILL_WORKING
  const { globalLocaleMsg } = useI18nMessageGlobal()
  showFailure(isStillWorking ? globalLocaleMsg('formatConvert.convertingWarn') : error)
}

interface Submission<Part> {
  /** Told of every attempt, whatever comes of it. */
  begin: () => void
  /** What the service is told of a file; one without it stays in the list. */
  partOf: (fileId: string, uid: number) => Part | undefined
  send: (parts: Part[]) => Promise<ApiReply>
  onAccepted: () => void
}

/** The button that hands the selected files to the service. */
export function useSubmission<Part>(
  queue: PdfQueue,
  { begin, partOf, send, onAccepted }: Submission<Part>,
) {
  return debouncedAction(
    async () => {
      begin()
      if (!(await isSignedIn())) return useAuthDialog().open()
      const parts = new Map<PickedFile, Part>()
      for (const file of queue.checkedFiles) {
        const { fileId } = queue.fileStatus[file.uid] ?? {}
        const part = fileId && partOf(fileId, file.uid)
        if (part) parts.set(file, part)
      }
      if (parts.size === 0) {
        return showFailure(useI18nMessageGlobal().globalLocaleMsg('formatConvert.noValidFilesWarn'))
      }
      dataOf(await send([...parts.values()]))
      // Files that were selected meanwhile are not among them.
      for (const file of parts.keys()) queue.removeUploadFile(file)
      onAccepted()
    },
    { delay: 500, onError: showToolFailure },
  )
}
