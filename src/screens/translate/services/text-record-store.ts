import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { createQueue } from '@/common/queue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import type { TextTranRecord } from '@/shell/bridge/contract'
import {
  createWebTextTranRecrod,
  deleteRecordApi,
  fetchRecordList,
  RECORD_GONE,
  type TextRecordParams,
  updateWebTextTranRecrod,
} from '../../foundation/api/records'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { followAccount, holdLogin, holdOwner } from '../../foundation/belongings'
import { showFailure, showRequestFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import type { ListState } from '../../foundation/list-state'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { type ApiReply, dataOf, isCanceled } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { readCloudRecords } from './cloud-records'
import {
  addLocalRecord,
  readLocalRecords,
  removeLocalRecords,
  toListedRecord,
  updateLocalRecord,
} from './local-records'
import { createStars } from './record-stars'
import { type CloudIds, onUploadElsewhere, uploadLocalRecords } from './record-upload'

const LIST_SIZE = 15

/**
 * The latest text translations: on this computer while signed out, with the service while signed in.
 * The current record is the one that the text on the page belongs to; translating that text again
 * updates it.
 */
export const useTextTranRecordStore = defineStore('text-tran-record', () => {
  const user = useUserStore()
  const authDialog = useAuthDialog()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const currentRecordId = ref<string | null>(null)
  const recordList = shallowRef<TextTranRecord[]>([])
  const listState = ref<ListState>('waiting')
  /** Uploads of signed-out records that this window has made. */
  const syncCount = ref(0)

  const isLocal = (recordId?: string | null) =>
    readLocalRecords().some(record => record.recordId === recordId)
  const findRecord = (recordId?: string | null) =>
    recordList.value.find(record => record.recordId === recordId)
  const currentRecord = computed(() => findRecord(currentRecordId.value))
  const isCurrentFavor = computed(() => currentRecord.value?.favor ?? false)

  /**
   * Each text on the page is a chapter of its own. A translation may still be on its way into its
   * record when the next chapter has begun: it must neither take over the page nor another's record.
   */
  let chapter = 0
  /** The records of the chapters before. */
  const pastRecords = new Map<number, string>()

  /** A signed-out record whose star was pressed: it is favoured when the user signs in. */
  let loginFavorRecordId: string | undefined

  /** The record that stayed on the page when its account was left. */
  let left: { recordId: string; account: string } | undefined

  /** The service's ids of the records that were uploaded: controls may still hold the earlier ones. */
  const uploaded = new Map<string, string>()

  const loads = useLatestOnly()
  const inTurn = createQueue()
  const stars = createStars({ find: findRecord, patch: patchRecord, cloudIdOf })

  // --- the list

  async function initRecords() {
    if (!user.account) {
      loads.cancel()
      if (!user.isLoggedIn) clearLoginFavorRecordIndex()
      showLocalRecords()
      return
    }
    if (recordList.value.length === 0) listState.value = 'waiting'
    if (readLocalRecords().length > 0) await inTurn(uploadRecords)
    await refreshRecordList()
  }

  function showLocalRecords() {
    recordList.value = readLocalRecords().map(toListedRecord)
    listState.value = 'known'
  }

  async function refreshRecordList() {
    if (!user.account) return
    const { signal } = loads.begin()
    try {
      const search = { pageSize: LIST_SIZE, platform: ['Web'] }
      const reply = await fetchRecordList('Web', 'text', search, { signal })
      if (signal.aborted) return
      recordList.value = stars.applyTo(readCloudRecords(dataOf(reply)))
      listState.value = 'known'
    } catch (error) {
      if (isCanceled(error)) return
      listState.value = 'failed'
      showRequestFailure(error)
    }
  }

  function patchRecord(recordId: string, change: Partial<TextTranRecord>) {
    recordList.value = recordList.value.map(record =>
      record.recordId === recordId ? { ...record, ...change } : record,
    )
  }

  // --- sign-in

  async function uploadRecords() {
    const cloudIds = await uploadLocalRecords()
    if (!cloudIds) return
    syncCount.value += 1
    adoptCloudIds(cloudIds)
  }

  /** The id that the service knows a record by; nothing when it can't be uploaded, which the user is told. */
  async function cloudIdOf(recordId: string) {
    const wasLocal = isLocal(recordId)
    if (wasLocal) await inTurn(uploadRecords)
    return uploaded.get(recordId) ?? (wasLocal ? undefined : recordId)
  }

  /** The records stay what they are and go on under the service's ids. */
  function adoptCloudIds(cloudIds: CloudIds) {
    const cloudId = (id: string) => cloudIds.get(id) ?? id
    for (const [localId, id] of cloudIds) uploaded.set(localId, id)
    recordList.value = recordList.value.map(record => ({
      ...record,
      recordId: cloudId(record.recordId),
    }))
    if (currentRecordId.value) currentRecordId.value = cloudId(currentRecordId.value)
    for (const [past, id] of pastRecords) pastRecords.set(past, cloudId(id))

    const favorId = loginFavorRecordId && cloudIds.get(loginFavorRecordId)
    if (!favorId) return
    clearLoginFavorRecordIndex()
    void favorRecord(favorId)
  }

  /** Remembers the record at this place of the signed-out list until the login dialog has ended. */
  function saveLoginFavorRecordIndex(index: number) {
    loginFavorRecordId = recordList.value[index]?.recordId
  }

  function clearLoginFavorRecordIndex() {
    loginFavorRecordId = undefined
  }

  // --- the current record

  const startNewRecord = () => beginChapter(null)
  const changeCurrentRecordId = (recordId: string) => beginChapter(recordId)

  function beginChapter(recordId: string | null) {
    if (currentRecordId.value) pastRecords.set(chapter, currentRecordId.value)
    chapter += 1
    currentRecordId.value = recordId
  }

  /** Stores a finished translation: in the record of its text, or in a new one. */
  const handleRecord = (params: TextRecordParams, recordId?: string) =>
    holdRecord()(params, recordId)

  /** Gives the `handleRecord` of the text that is on the page now, for a translation that may end after it has gone. */
  function holdRecord() {
    const ownChapter = chapter
    const isSameOwner = holdOwner()
    return (params: TextRecordParams, recordId?: string) =>
      inTurn(async () => {
        if (isSameOwner()) await saveRecord(ownChapter, params, recordId)
      })
  }

  async function saveRecord(ownChapter: number, params: TextRecordParams, recordId?: string) {
    if (params.targetText === '') {
      if (ownChapter === chapter) currentRecordId.value = null
      return
    }
    const own = findRecord(recordOf(ownChapter))
    const id = (recordId && uploaded.get(recordId)) ?? recordId ?? own?.recordId
    if (own && id) await updateRecord(params, id, ownChapter)
    else await createRecord(params, ownChapter)
  }

  const recordOf = (ownChapter: number) =>
    ownChapter === chapter ? currentRecordId.value : pastRecords.get(ownChapter)

  function claimRecord(recordId: string, ownChapter: number) {
    if (ownChapter === chapter) currentRecordId.value = recordId
    else pastRecords.set(ownChapter, recordId)
  }

  async function createRecord(params: TextRecordParams, ownChapter: number) {
    if (ownChapter === chapter) currentRecordId.value = null
    if (!user.account) {
      claimRecord(addLocalRecord(params), ownChapter)
      showLocalRecords()
      return
    }
    if (await createCloudRecord(params, ownChapter)) void refreshRecordList()
  }

  async function createCloudRecord(params: TextRecordParams, ownChapter: number) {
    const isSameLogin = holdLogin()
    try {
      const reply = await createWebTextTranRecrod(params)
      if (!isSameLogin()) return undefined
      const { recordId } = dataOf(reply) ?? {}
      if (!recordId) throw new Error('No record was made')
      // Listed at once: a translation that ends before the list is loaded must find it.
      recordList.value = [toListedRecord({ recordId, ...params }), ...recordList.value]
      claimRecord(recordId, ownChapter)
      return recordId
    } catch (error) {
      showRequestFailure(error)
      return undefined
    }
  }

  async function updateRecord(params: TextRecordParams, recordId: string, ownChapter: number) {
    if (!user.account) {
      // Deleted in another window.
      if (!isLocal(recordId)) return createRecord(params, ownChapter)
      updateLocalRecord(recordId, params)
      showLocalRecords()
      return
    }
    const isSameLogin = holdLogin()
    try {
      const reply = await updateWebTextTranRecrod({ ...params, recordId })
      if (!isSameLogin()) return
      // Deleted on another device: the text gets a record of its own again.
      if (reply.code === RECORD_GONE) return await createRecord(params, ownChapter)
      claimRecord(dataOf(reply)?.recordId ?? recordId, ownChapter)
      showUpdate(recordId, params)
      void refreshRecordList()
    } catch (error) {
      showRequestFailure(error)
    }
  }

  /** At once: before the list is loaded, or when it can't be, its entry must not bring the old text back. */
  function showUpdate(recordId: string, { srcLang, ...content }: TextRecordParams) {
    const isSameText = findRecord(recordId)?.srcText === content.srcText
    patchRecord(recordId, {
      ...content,
      srcLang: srcLang[0],
      ...(!isSameText && { termExplanation: undefined }),
    })
  }

  // --- deleting and favouring

  async function deleteRecord(recordId: string, onFailure?: () => void) {
    if (!user.isLoggedIn) {
      removeLocalRecords([recordId])
      forgetRecord(recordId)
      showLocalRecords()
      return
    }
    const isSameLogin = holdLogin()
    try {
      const id = await cloudIdOf(recordId)
      if (!id || !isSameLogin()) return onFailure?.()
      const reply = await deleteRecordApi('web', { recordIds: [id] })
      if (reply.code !== SUCCESS) {
        onFailure?.()
        showRefusal({ ...reply, desc: '' })
      } else forgetRecord(id)
    } catch (error) {
      onFailure?.()
      showRequestFailure(error)
    }
    void refreshRecordList()
  }

  /** The text stays on the page; its next translation makes a new record. */
  function forgetRecord(recordId: string) {
    if (recordId === currentRecordId.value) currentRecordId.value = null
    recordList.value = recordList.value.filter(record => record.recordId !== recordId)
  }

  function showRefusal({ code, desc }: ApiReply) {
    if (code === RECORD_GONE) toast.error(globalLocaleMsg('common.dataNotFound'))
    else showFailure(desc)
  }

  /** A record that does not exist yet is made from the parameters first. */
  async function favorRecord(recordId: string | null, params?: TextRecordParams) {
    const isMissing = params && !findRecord(recordId) && !isLocal(recordId)
    const id = isMissing ? await provideRecord(params) : recordId
    if (!id) return
    let reply = await stars.favour(id)
    if (reply?.code === RECORD_GONE && params) {
      // Deleted on another device, or left with the user's other account: the text gets a new record.
      forgetRecord(uploaded.get(id) ?? id)
      const renewed = await provideRecord(params)
      if (!renewed) return
      reply = await stars.favour(renewed)
    }
    tellStar(reply, 'common.collectSuccess')
    await refreshRecordList()
  }

  /**
   * The record of the text on the page, for the AI to work on. One that was left with the user's other
   * account gets a successor in this one.
   */
  async function provideCurrentRecord(params: TextRecordParams) {
    const id = currentRecordId.value
    const isElsewhere = left && left.recordId === id && left.account !== user.account
    if (isElsewhere && !findRecord(id)) return provideRecord(params)
    // It may still be on its way to the service.
    return id && cloudIdOf(id)
  }

  /** The record of the text on the page, which a translation may be storing at this moment. */
  function provideRecord(params: TextRecordParams) {
    const ownChapter = chapter
    const isSameLogin = holdLogin()
    return inTurn(async () => {
      if (!isSameLogin()) return undefined
      const own = findRecord(recordOf(ownChapter))
      return own?.recordId ?? (await createCloudRecord(params, ownChapter))
    })
  }

  async function unFavorRecord(recordId: string) {
    if (!findRecord(recordId)) return
    tellStar(await stars.unfavour(recordId), 'common.unCollectSuccess')
    void refreshRecordList()
  }

  function tellStar(reply: ApiReply | undefined, message: string) {
    if (!reply) return
    if (reply.code === SUCCESS) toast.success(globalLocaleMsg(message))
    else showRefusal(reply)
  }

  followAccount({
    clear: account => {
      const recordId = currentRecordId.value
      if (recordId && recordId !== left?.recordId) left = { recordId, account }
      recordList.value = []
      listState.value = 'waiting'
    },
    load: initRecords,
  })
  watch(
    () => authDialog.visible,
    visible => {
      if (!visible && !user.isLoggedIn) clearLoginFavorRecordIndex()
    },
  )
  onScopeDispose(onUploadElsewhere(adoptCloudIds))

  return {
    currentRecordId,
    recordList,
    listState,
    syncCount,
    currentRecord,
    isCurrentFavor,
    initRecords,
    refreshRecordList,
    startNewRecord,
    changeCurrentRecordId,
    handleRecord,
    holdRecord,
    provideCurrentRecord,
    deleteRecord,
    favorRecord,
    unFavorRecord,
    saveLoginFavorRecordIndex,
    clearLoginFavorRecordIndex,
  }
})
