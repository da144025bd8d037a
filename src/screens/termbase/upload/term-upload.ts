import { onScopeDispose, ref, shallowRef } from 'vue'
import {
  cancelHotwordBaseExtract,
  type HotwordConflictTerm,
  type HotwordImportPreview,
  type Identifier,
  queryHotwordBaseExtractDetail,
  type TermExtractTask,
} from '../../foundation/api/termbases'
import { useClickGuard } from '../../foundation/click-guard'
import { showFailure } from '../../foundation/failure'
import { isStillThere } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import {
  isOperationManaged,
  OPERATION_MANAGED,
  type Refusals,
  tell,
  tellFailure,
  warning,
} from '../replies'
import { handleFinalValidation } from './file-check'
import { type PreviewOptions, useHotwordImportPreview } from './import-preview'
import type { UploadMode } from './modes'
import { termsOfTask } from './tasks'

const POLL_PERIOD = 5000
const MAX_QUERIES = 126

/** What creating a termbase and importing into one do in ways of their own. */
export interface UploadFace {
  mode: () => UploadMode
  sendTemplate: (file: File, signal: AbortSignal) => Promise<ApiReply<HotwordImportPreview | null>>
  sendDocument: (file: File) => Promise<ApiReply<{ recordId: Identifier }>>
  refusals: (mode: UploadMode) => Refusals
  /** How the user's choice is sent; with the extraction that needs it, if there is one. */
  previewOptions: (task?: TermExtractTask) => PreviewOptions
  /** Keys of what an extraction ends with. */
  outcome: () => { found: string; nothing: string }
  onOperationManaged?: () => Promise<void>
  /** Hides the drawer; `refresh` when there are new terms. */
  close: (refresh: boolean) => void
  /** The same when the service may have stored the terms without the user's knowledge. */
  closeInDoubt: () => void
  onReset?: () => void
}

interface Run {
  /** Whoever cancels wants nothing of what still comes; whoever leaves the page lets it go on. */
  end?: 'cancelled' | 'left'
  abort: AbortController
  recordId?: Identifier
  /** Goes on once the user has chosen. */
  resume?: () => void
}

/** Terms out of a file: a filled template, or a document that the service searches for a while. */
export function useTermUpload(face: UploadFace) {
  const preview = useHotwordImportPreview()
  const guard = useClickGuard()
  const file = shallowRef<File>()
  const isBusy = ref(false)
  /** The service may have stored terms that nobody has heard of. */
  let isInDoubt = false
  let run: Run = { abort: new AbortController() }

  function take(files: File[]) {
    if (isBusy.value || files.length === 0) return
    file.value = handleFinalValidation(files, face.mode())
  }

  async function start() {
    const mode = face.mode()
    const chosen = file.value
    if (!chosen || isBusy.value) return
    const started: Run = { abort: new AbortController() }
    run = started
    isBusy.value = true
    try {
      const isThere = await isStillThere(chosen)
      if (started.end) return
      if (!isThere) file.value = undefined
      else if (mode === 'template') await importTemplate(chosen, started)
      else await importDocument(chosen, started)
    } catch (error) {
      if (!started.end) await handleFailure(error, face.refusals(mode))
    } finally {
      if (run === started) isBusy.value = false
    }
  }

  async function importTemplate(chosen: File, started: Run) {
    isInDoubt = true
    const result = dataOf(await face.sendTemplate(chosen, started.abort.signal))
    if (!started.end && !preview.handleUploadResult(result, face.previewOptions())) finish()
  }

  async function importDocument(chosen: File, started: Run) {
    const { recordId } = dataOf(await face.sendDocument(chosen))
    // Left alone it would keep the user from the next creation.
    if (started.end === 'cancelled') return cancelTask(recordId)
    if (started.end) return
    started.recordId = recordId
    // It may have ended since the service was last asked about it.
    isInDoubt = true
    try {
      await pollExtractTaskStatus(recordId, started)
    } catch (error) {
      if (!started.end) tellFailure(error)
    }
    started.recordId = undefined
  }

  async function pollExtractTaskStatus(recordId: Identifier, started: Run) {
    for (let queries = 1; ; queries++) {
      const task = dataOf(await queryHotwordBaseExtractDetail({ recordId }))
      if (started.end) return
      const { extractStatus, parseStatus } = task
      if (extractStatus === 'completed') return complete(task)
      if (extractStatus === 'failed' || parseStatus === 'failed') {
        return tell({ type: 'error', text: 'terminologyDatabase.extractFailed' })
      }
      if (extractStatus === 'pending_confirm') {
        await askUser(task, started)
      } else if (extractStatus !== 'running' && extractStatus !== 'pending') {
        throw new Error()
      } else if (queries >= MAX_QUERIES) {
        return tell(warning('extractTimeout'))
      } else {
        await new Promise(resolve => setTimeout(resolve, POLL_PERIOD))
      }
      if (started.end) return
    }
  }

  function complete(task: TermExtractTask) {
    const { found, nothing } = face.outcome()
    const text = (key: string) =>
      useI18nMessageGlobal().globalLocaleMsg(`terminologyDatabase.${key}`)
    if (termsOfTask(task) > 0) toast.success(text(found))
    else toast.error(text(nothing))
    finish()
  }

  /** Settles when the choice has been stored. */
  async function askUser(task: TermExtractTask, started: Run) {
    const { recordId } = started
    const options = { ...face.previewOptions(task), recordId }
    const isShown = preview.handleUploadResult(task.importPreview, options)
    if (!isShown) throw new Error()
    await new Promise<void>(resolve => {
      started.resume = resolve
    })
  }

  async function handleDuplicateTermsConfirm(chosen: HotwordConflictTerm[]) {
    const asked = run
    try {
      const isSubmitted = await preview.submitPreview(chosen)
      if (!isSubmitted || asked.end) return
      if (!asked.resume) return finish()
      asked.resume()
      asked.resume = undefined
    } catch (error) {
      if (asked.end) return
      if (isOperationManaged(error) && face.onOperationManaged) await handleFailure(error)
      else showFailure(error)
    }
  }

  async function handleFailure(error: unknown, refusals: Refusals = {}) {
    if (isOperationManaged(error) && face.onOperationManaged) {
      await face.onOperationManaged()
      face.close(false)
      reset()
    }
    tellFailure(error, {
      ...(face.onOperationManaged && {
        [OPERATION_MANAGED]: warning('operationManagedReadOnlyTip'),
      }),
      ...refusals,
    })
  }

  function finish() {
    face.close(true)
    reset()
  }

  const cancel = () =>
    guard(async () => {
      const { recordId } = run
      run.end = 'cancelled'
      run.abort.abort()
      // Before a new one may begin.
      if (recordId) await cancelTask(recordId)
      if (isInDoubt) face.closeInDoubt()
      else face.close(false)
      reset()
    })

  const cancelTask = (recordId: Identifier) =>
    cancelHotwordBaseExtract({ recordId }).catch(error =>
      console.warn('The extraction goes on:', error),
    )

  function reset() {
    run.end ??= 'cancelled'
    run = { abort: new AbortController() }
    file.value = undefined
    isBusy.value = false
    isInDoubt = false
    preview.resetImportPreview()
    face.onReset?.()
  }

  onScopeDispose(() => {
    run.end ??= 'left'
  })

  return { file, isBusy, take, start, cancel, reset, preview, handleDuplicateTermsConfirm }
}

export type TermUpload = ReturnType<typeof useTermUpload>
