import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { useDocumentProgress } from '../../foundation/document-progress'
import { useUserStore } from '../../foundation/user-store'
import { createFilters } from './filters'
import { createRecordChanges } from './record-changes'
import { createRecordLists } from './record-lists'
import type { RecordPlatform, RecordType, TranslationRecord } from './record-model'
import { createRecordSpeech } from './record-speech'

const POLL_PERIOD = 5000

/** The record library: what is looked for, what was found, and what its user does with it. */
export const useDataCenterStore = defineStore('data-center', () => {
  const user = useUserStore()
  const filters = createFilters()
  const { activePlatform, activeType, listType } = filters
  const lists = createRecordLists(filters, followDocuments)
  const speech = createRecordSpeech()
  const { recordList } = lists
  const documents = useDocumentProgress({
    documents: () => recordList.value.filter(({ scene }) => scene === 'doc'),
    period: POLL_PERIOD,
    reload: lists.reloadIfShown,
    tooOften: 'dataCenter.frequentOperateWarn',
  })

  function followDocuments() {
    if (listType.value === 'collect') return
    const mayHoldDocuments =
      activeType.value === 'doc' || (activePlatform.value === 'web' && activeType.value === 'all')
    if (mayHoldDocuments) documents.follow()
    else documents.stop()
  }

  const changes = createRecordChanges(filters, lists)
  const { selectedRecords } = changes
  const editStatus = computed(() => selectedRecords.value.length > 0)
  const isCheckAll = computed(() => selectedRecords.value.length === recordList.value.length)

  function updateItemChecked(record: TranslationRecord, checked: boolean) {
    record.isChecked = checked
  }

  function handleCheckAll(checked: boolean) {
    for (const record of recordList.value) record.isChecked = checked
  }

  /** The record whose details are open. */
  const cardDrawerRecord = ref<TranslationRecord>()

  function openCardDrawer(record: TranslationRecord) {
    cardDrawerRecord.value = record
  }

  function openCardDrawerByRecordId(id: string) {
    const record = recordList.value.find(({ recordId }) => recordId === id)
    if (record) openCardDrawer(record)
  }

  function closeCardDrawer() {
    cardDrawerRecord.value = undefined
  }

  /** Records whose sound is being saved, on whatever card or drawer that began. */
  const exporting = shallowRef<ReadonlySet<string>>(new Set())

  function exportKey({ recordId, favorId }: TranslationRecord) {
    if (listType.value === 'history') return recordId && `history:${recordId}`
    return favorId && `collect:${favorId}`
  }

  const isExportingSimulAudio = (record: TranslationRecord) =>
    exporting.value.has(exportKey(record) || '')

  /** Gives the function that ends it, also when the list has changed meanwhile. */
  function startExportSimulAudio(record: TranslationRecord) {
    const key = exportKey(record)
    if (!key) return () => {}
    exporting.value = new Set([...exporting.value, key])
    return () => {
      exporting.value = new Set([...exporting.value].filter(one => one !== key))
    }
  }

  /** The page has gone: nothing that is still on its way opens or follows anything any more. */
  function leave() {
    lists.clear()
    documents.stop()
    closeCardDrawer()
    speech.closeTTSWS()
  }

  // Nobody sees the records of the account that was here before.
  watch(
    () => user.session,
    () => {
      leave()
      filters.bindedDeviceOptions.value = []
    },
  )

  return {
    ...filters,
    ...lists,
    ...speech,
    ...changes,
    editStatus,
    isCheckAll,
    updateItemChecked,
    handleCheckAll,
    cancelEdit: () => handleCheckAll(false),
    clearSearchValue() {
      filters.searchKey.value = ''
    },
    switchActivePlatform(platform: RecordPlatform) {
      activePlatform.value = platform
    },
    switchActiveType(type: RecordType) {
      activeType.value = type
    },
    leave,
    stopDocPolling: documents.stop,
    retryDocTrans: documents.retry,
    cardDrawerRecord,
    openCardDrawer,
    openCardDrawerByRecordId,
    closeCardDrawer,
    isExportingSimulAudio,
    startExportSimulAudio,
  }
})
