import { ref } from 'vue'
import { useDataCenterStore } from './data-center-store'
import type { RecordOutcome } from './record-changes'
import { type RecordPlace, reportBookmark, reportLibraryEvent } from './record-events'
import { isNeverTranslated, type TranslationRecord } from './record-model'

interface RecordHost {
  place: RecordPlace
  /** The record as it is shown now. */
  record: () => TranslationRecord | undefined
}

/** Bookmarks and deletes one record, from its card and from its details alike. */
export function useRecordActions({ place, record: shown }: RecordHost) {
  const store = useDataCenterStore()
  const isDialogVisible = ref(false)
  const dialogType = ref<'delete' | 'uncollect'>(place === 'list' ? 'delete' : 'uncollect')

  /** What the question is about: the details may have moved on to the next record before the answer. */
  let asked: TranslationRecord | undefined

  function ask(type: 'delete' | 'uncollect', record: TranslationRecord) {
    asked = record
    dialogType.value = type
    isDialogVisible.value = true
  }

  /** The details may have been loaded anew meanwhile: they take the outcome over. */
  async function changeBookmark(
    record: TranslationRecord,
    change: (record: TranslationRecord) => Promise<RecordOutcome>,
  ) {
    const outcome = await change(record)
    const present = shown()
    if (outcome === 'dropped' || !present || present === record) return
    if (present.recordId !== record.recordId) return
    Object.assign(present, { favor: record.favor, favorId: record.favorId })
  }

  function collect() {
    const record = shown()
    if (!record) return
    reportBookmark('bookmark', store.activePlatform, place, record)
    void changeBookmark(record, store.collectItem)
  }

  function unCollect() {
    const record = shown()
    if (!record) return
    if (store.listType === 'collect') return ask('uncollect', record)
    reportBookmark('withdrawbookmark', store.activePlatform, place, record)
    void changeBookmark(record, store.unCollectItem)
  }

  function remove() {
    const record = shown()
    if (!record) return
    if (isNeverTranslated(record)) return void takeOut(record, 'delete')
    ask('delete', record)
  }

  async function confirmDialog() {
    const record = asked
    if (!record) return undefined
    const type = dialogType.value
    if (type === 'uncollect') {
      reportBookmark('withdrawbookmark', store.activePlatform, place, record)
    } else if (place === 'detail' && record.scene === 'ai-simul') {
      reportLibraryEvent('click_AVantra_delete_webdetail')
    }
    return takeOut(record, type)
  }

  async function takeOut(record: TranslationRecord, type: 'delete' | 'uncollect') {
    const identity = store.identityOf(record)
    const outcome = await (type === 'delete'
      ? store.deleteItem(record)
      : store.unCollectItem(record))
    // Without an answer the question stays, to be answered again.
    if (outcome === 'done' || outcome === 'refused') isDialogVisible.value = false
    const present = shown()
    const isGone = outcome === 'done' && present && store.identityOf(present) === identity
    if (place === 'detail' && isGone) store.closeCardDrawer()
    return outcome
  }

  return {
    isDialogVisible,
    dialogType,
    collect,
    unCollect,
    remove,
    confirmDialog,
  }
}
