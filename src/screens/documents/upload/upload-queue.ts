import { computed, onScopeDispose, reactive, toRefs, watch } from 'vue'
import type { UploadOptions } from '../../foundation/api/documents'
import { forgetWithUser } from '../../foundation/belongings'
import { baseName, getFileType } from '../../foundation/document-type'
import { isStillThere } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, dataOf, RefusalError } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import type { PickedFile } from './picked-file'
import { createRefusalLine } from './refusals'

const MEGABYTE = 1024 * 1024
const MAX_NAME_LENGTH = 50

/** The service's name for an uploaded document, by which it is submitted. */
interface UploadedName {
  recordId?: string
  fileId?: string
}

export interface FileUploadStatus extends UploadedName {
  status: 'pending' | 'uploading' | 'success' | 'failed'
  /** Whole percent of the file that has been sent. */
  progress: number
  /** Pages as the service counted them. */
  page?: number
}

type Limit = 'type' | 'size' | 'name' | 'count'

interface UploadQueueOptions {
  MAX_FILES: number
  MAX_SIZE_MB: number
  MAX_CONCURRENT: number
  /** Milliseconds for one upload. */
  timeout: number
  isAllowed: (file: PickedFile) => boolean
  /** Keys of what is said of a file that breaks a limit, in the order in which the limits are checked. */
  refusals: readonly [limit: Limit, key: string][]
  send: (
    form: FormData,
    options: UploadOptions,
  ) => {
    promise: Promise<ApiReply<UploadedName & { pageCount: number }>>
    abortController: AbortController
  }
  /** Told a code that refuses the file; true takes the file off the list. */
  onRefused?: (code: string) => boolean
}

/** Takes files within limits and uploads them a few at a time. */
export function useUploadQueue(options: UploadQueueOptions) {
  const { MAX_FILES, MAX_SIZE_MB, MAX_CONCURRENT, timeout } = options
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const user = useUserStore()

  /** Each map is keyed by the file's `uid` and holds listed files only. */
  const state = reactive({
    fileList: [] as PickedFile[],
    fileStatus: {} as Record<number, FileUploadStatus>,
    /** Whether the user wants an uploaded file to take part. */
    fileCheckStatus: {} as Record<number, boolean>,
  })
  let uploadQueue: PickedFile[] = []
  const abortControllers = new Map<number, AbortController>()
  /** For which account each file was uploaded. */
  const accounts = new Map<number, string>()
  let uploadingCount = 0

  const isEmptyList = computed(() => state.fileList.length === 0)
  const isReachMaxFiles = computed(() => state.fileList.length >= MAX_FILES)
  /** The uploaded files that take part, in the list's order. */
  const checkedFiles = computed(() =>
    state.fileList.filter(({ uid }) => state.fileCheckStatus[uid]),
  )
  const selectedPages = computed(() =>
    checkedFiles.value.reduce((sum, { uid }) => sum + (state.fileStatus[uid]?.page ?? 0), 0),
  )

  const breaks: Record<Limit, (file: PickedFile) => boolean> = {
    type: file => !options.isAllowed(file),
    size: ({ size }) => size > MAX_SIZE_MB * MEGABYTE,
    name: ({ name }) => baseName(name).length > MAX_NAME_LENGTH,
    count: () => isReachMaxFiles.value,
  }
  const refuse = createRefusalLine()

  /** Decides at once, so that each file of a burst meets the list as the one before has left it. */
  function beforeUpload(file: PickedFile) {
    const refusal = options.refusals.find(([limit]) => breaks[limit](file))
    if (refusal) {
      const [limit, key] = refusal
      const limits = { count: MAX_FILES, size: MAX_SIZE_MB, max_name_length: MAX_NAME_LENGTH }
      return refuse({
        type: limit === 'count' ? 'warning' : 'error',
        message: globalLocaleMsg(key, limits),
      })
    }
    state.fileList.push(file)
    enqueue(file)
  }

  function enqueue(file: PickedFile) {
    uploadQueue.push(file)
    state.fileStatus[file.uid] = { status: 'pending', progress: 0 }
    void processNext()
  }

  async function processNext() {
    if (uploadingCount >= MAX_CONCURRENT) return
    const file = uploadQueue.shift()
    if (!file) return
    uploadingCount += 1
    await uploadFile(file)
    uploadingCount -= 1
    void processNext()
  }

  async function uploadFile(file: PickedFile) {
    const { uid } = file
    updateFileStatus(uid, { status: 'uploading', progress: 0 })
    if (!(await isStillThere(file.content))) return removeUploadFile(file)
    if (!state.fileStatus[uid]) return
    accounts.set(uid, user.account)
    const form = new FormData()
    form.append('file', file.content, file.name)
    form.append('fileType', getFileType(file))
    const { promise, abortController } = options.send(form, {
      timeout,
      onUploadProgress: sent =>
        updateFileStatus(uid, { status: 'uploading', progress: Math.floor(sent * 100) }),
    })
    abortControllers.set(uid, abortController)
    try {
      const { pageCount: page, recordId, fileId } = dataOf(await promise)
      updateFileStatus(uid, { status: 'success', progress: 100, page, recordId, fileId })
      updateFileCheckStatus(uid, true)
    } catch (error) {
      // Taken off the list, or left behind with its page.
      if (!state.fileStatus[uid]) return
      // The request layer has told of a lost connection.
      if (error instanceof RefusalError && options.onRefused?.(error.code)) removeUploadFile(file)
      else updateFileStatus(uid, { status: 'failed', progress: 0 })
      accounts.delete(uid)
    } finally {
      abortControllers.delete(uid)
    }
  }

  /** A file that was taken off the list leaves no trace when its request ends. */
  function updateFileStatus(uid: number, status: FileUploadStatus) {
    if (state.fileStatus[uid]) state.fileStatus[uid] = status
  }

  function updateFileCheckStatus(uid: number, isChecked: boolean) {
    if (state.fileStatus[uid]?.status === 'success') state.fileCheckStatus[uid] = isChecked
  }

  function removeUploadFile({ uid }: PickedFile) {
    state.fileList = state.fileList.filter(file => file.uid !== uid)
    uploadQueue = uploadQueue.filter(file => file.uid !== uid)
    delete state.fileStatus[uid]
    delete state.fileCheckStatus[uid]
    accounts.delete(uid)
    abortControllers.get(uid)?.abort()
  }

  // Uploads under way go on without their page; nobody waits for them or the others any more.
  onScopeDispose(() => {
    uploadQueue = []
    state.fileStatus = {}
  }, true)

  forgetWithUser(() => {
    for (const file of state.fileList) removeUploadFile(file)
  })

  // A user whose login has run out may return with the other account, which knows none of the uploads.
  watch(
    () => user.account,
    account => {
      if (!account) return
      for (const file of state.fileList) {
        if ((accounts.get(file.uid) || account) !== account) removeUploadFile(file)
      }
    },
  )

  return {
    ...toRefs(state),
    MAX_FILES,
    MAX_SIZE_MB,
    isEmptyList,
    isReachMaxFiles,
    checkedFiles,
    selectedPages,
    beforeUpload,
    retry: enqueue,
    removeUploadFile,
    updateFileCheckStatus,
  }
}
