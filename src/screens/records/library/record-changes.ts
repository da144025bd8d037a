import { computed } from 'vue'
import {
  batchDeleteFavorRecord,
  createFavorRecord,
  deleteRecordApi,
  type FavorRecordParams,
  isGone,
  RECORD_GONE,
} from '../../foundation/api/records'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf, RefusalError } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { showRefusal } from './failures'
import type { Filters } from './filters'
import type { RecordLists } from './record-lists'
import { deviceIdOf, type TranslationRecord } from './record-model'

const QUIET = 200

/**
 * How an action ended. "refused": the service said no and the list loads anew; "failed": no answer
 * came; "dropped": it never began, since another one was still running or had only just been asked for.
 */
export type RecordOutcome = 'done' | 'refused' | 'failed' | 'dropped'

/**
 * What the user does to records. Bookmarks show at once, on the given record and in the list alike,
 * and return to their former state when the action fails.
 */
export function createRecordChanges(filters: Filters, lists: RecordLists) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const { activePlatform, listType, isAiSimulList } = filters

  const variant = () => (isAiSimulList.value ? { variant: 'ai-simul' } : undefined)

  let latest: Promise<RecordOutcome> | undefined

  /** One action at a time for a list, and none twice within a double click. */
  function guarded<Args extends unknown[]>(
    action: (...args: Args) => Promise<RecordOutcome> | RecordOutcome,
  ) {
    let lastCall = Number.NEGATIVE_INFINITY
    async function run(args: Args): Promise<RecordOutcome> {
      try {
        return await action(...args)
      } catch (error) {
        if (error instanceof RefusalError) return refuse(error.code)
        showFailure(error)
        return 'failed'
      }
    }
    return async (...args: Args): Promise<RecordOutcome> => {
      const isTooSoon = performance.now() - lastCall < QUIET
      lastCall = performance.now()
      const state = lists.currentState.value
      if (isTooSoon || state.loading) return 'dropped'
      state.loading = true
      const own = run(args)
      latest = own
      const outcome = await own
      // After another search the next one may be running already.
      if (latest === own) state.loading = false
      return outcome
    }
  }

  function refuse(code: string): RecordOutcome {
    lists.reloadIfShown()
    showRefusal(code)
    // What is gone already has ended as the user wanted.
    return code === RECORD_GONE ? 'done' : 'refused'
  }

  const loadNextPage = guarded(async () => {
    const { hasMore, list } = lists.currentState.value
    if (!hasMore || list.length === 0) return 'dropped'
    await lists.loadPage()
    return 'done'
  })

  /** Who has come to the list's end scrolls no further: what is being changed there is waited for. */
  async function loadMore() {
    if (lists.currentState.value.loading && !lists.pageLoading.value) await latest
    return loadNextPage()
  }

  async function deleteRecords(records: TranslationRecord[]): Promise<RecordOutcome> {
    const recordIds = records.flatMap(({ recordId }) => recordId || [])
    if (recordIds.length === 0) return 'dropped'
    const filter = isAiSimulList.value ? {} : filters.produceExtraParams(true)
    const asked = listType.value
    dataOf(await deleteRecordApi(activePlatform.value, { recordIds, ...filter }, variant()))
    // The list may have been searched anew meanwhile, and still hold them.
    if (listType.value === asked) lists.remove(records)
    toast.success(globalLocaleMsg('dataCenter.deleteSuccess'))
    return 'done'
  }

  async function removeBookmarks(records: TranslationRecord[]): Promise<RecordOutcome> {
    const favorIds = records.flatMap(({ favorId }) => favorId || [])
    if (favorIds.length === 0) return 'dropped'
    const asked = listType.value
    dataOf(await batchDeleteFavorRecord({ favorIds }, variant()))
    if (asked === 'collect' && listType.value === asked) lists.remove(records)
    toast.success(globalLocaleMsg('dataCenter.uncollectSuccess'))
    return 'done'
  }

  type Bookmark = Pick<TranslationRecord, 'favor' | 'favorId'>

  /** Sets a record's bookmark wherever it shows. */
  function showBookmark(record: TranslationRecord, bookmark: Bookmark) {
    Object.assign(record, bookmark)
    // A photo's sentence has a bookmark of its own; in the list of bookmarks an entry is one.
    if (record.seq || listType.value === 'collect') return
    const entry = lists.recordList.value.find(({ recordId }) => recordId === record.recordId)
    if (entry) Object.assign(entry, bookmark)
  }

  /** Shows the change at once, and the former state again unless the action succeeds. */
  async function showAhead(
    record: TranslationRecord,
    bookmark: Bookmark,
    act: () => Promise<RecordOutcome>,
  ) {
    const former = { favor: record.favor, favorId: record.favorId }
    showBookmark(record, bookmark)
    try {
      return await act()
    } catch (error) {
      if (bookmark.favor || !isGone(error)) showBookmark(record, former)
      throw error
    }
  }

  const collectItem = guarded((record: TranslationRecord) => {
    if (!record.recordId) return 'dropped'
    return showAhead(record, { favor: true, favorId: 'default' }, async () => {
      const params = bookmarkParams(record)
      const bookmark = dataOf(await createFavorRecord(activePlatform.value, params, variant()))
      showBookmark(record, { favor: true, favorId: bookmark?.favorId ?? 'default' })
      toast.success(globalLocaleMsg('dataCenter.collectSuccess'))
      return 'done'
    })
  })

  function bookmarkParams({ recordId, scene, seq }: TranslationRecord): FavorRecordParams {
    if (scene === 'ocr' && seq) return { recordId, type: 'PART', itemId: seq }
    if (scene === 'ocr') return { recordId, type: 'FULL' }
    if (!scene.includes('fyj')) return { recordId }
    return { recordId, scene, deviceId: deviceIdOf(filters.activeDevice.value) }
  }

  const unCollectItem = guarded((record: TranslationRecord) => {
    if (!record.recordId || !record.favorId) return 'dropped'
    const asked = { ...record }
    if (listType.value === 'collect') return removeBookmarks([asked])
    return showAhead(record, { favor: false, favorId: undefined }, () => removeBookmarks([asked]))
  })

  const selectedRecords = computed(() =>
    lists.recordList.value.filter(({ isChecked }) => isChecked),
  )

  return {
    selectedRecords,
    loadMore,
    collectItem,
    unCollectItem,
    deleteItem: guarded((record: TranslationRecord) => deleteRecords([record])),
    batchDelete: guarded(() => deleteRecords(selectedRecords.value)),
    batchUnCollect: guarded(() => removeBookmarks(selectedRecords.value)),
  }
}
