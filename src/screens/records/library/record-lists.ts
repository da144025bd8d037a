import { computed, reactive, ref } from 'vue'
import { shownStatus } from '../../foundation/api/documents'
import {
  fetchFavorList,
  fetchRecordList,
  type RecordSearchParams,
} from '../../foundation/api/records'
import { showRequestFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import { dataOf } from '../../foundation/request'
import type { Filters } from './filters'
import { normalizeRecord, type TranslationRecord } from './record-model'

export const PAGE_SIZE = 60
const AI_SIMUL_PAGE_SIZE = 40
const AI_SIMUL_TYPE = 3

const DAY = 24 * 60 * 60 * 1000
const windows = { all: 0, week: 7 * DAY, month: 30 * DAY, year: 365 * DAY }

interface RecordListState {
  list: TranslationRecord[]
  /** One of the user's actions is changing or extending the list. */
  loading: boolean
  hasMore: boolean
  /** The last page that was asked for did not come. */
  isFailed: boolean
}

/**
 * The history or the bookmarks, loaded page by page. A search begins the list anew; whatever was still
 * on its way for the former one is dropped.
 */
export function createRecordLists(filters: Filters, onSearched: () => void) {
  const { activePlatform, activeType, listType, isAiSimulList } = filters

  const newList = (): RecordListState => ({
    list: [],
    loading: false,
    hasMore: true,
    isFailed: false,
  })
  const historyState = reactive(newList())
  const favorState = reactive(newList())
  const currentState = computed(() => (listType.value === 'history' ? historyState : favorState))
  const firstLoad = ref(true)
  const pageLoading = ref(false)
  const searchParams = reactive({
    searchKey: '',
    createTimeStart: '',
    createTimeEnd: '',
  })

  const recordList = computed(() => currentState.value.list)
  const hasMore = computed(() => currentState.value.hasMore)

  const searches = useLatestOnly()
  let turn = searches.begin()
  /** Nobody looks at the lists until they are searched again. */
  let isCleared = true

  /** Tells the entries of the shown list apart: a photo and its bookmarked sentences are one record. */
  const identityOf = ({ recordId, favorId }: TranslationRecord) =>
    (listType.value === 'collect' && favorId) || recordId

  async function search() {
    turn = searches.begin()
    isCleared = false
    const { signal } = turn
    Object.assign(currentState.value, newList())
    const span = windows[filters.timeFilter.value]
    searchParams.searchKey = filters.searchKey.value
    searchParams.createTimeStart = span ? `${Date.now() - span}` : ''
    if (activePlatform.value === 'device' && !filters.activeDevice.value) {
      firstLoad.value = false
      pageLoading.value = false
      return
    }
    await loadPage()
    if (signal.aborted) return
    firstLoad.value = false
    onSearched()
  }

  /** The page behind the last entry, or as many records as are asked for. */
  async function loadPage(count = PAGE_SIZE) {
    const own = turn
    const state = currentState.value
    const last = state.list.at(-1)
    pageLoading.value = true
    state.isFailed = false
    try {
      const reply = await fetchPage(last, count, own.signal)
      if (!own.isLatest) return
      const page = dataOf(reply) ?? []
      const { total } = reply
      // The entry behind which the page was asked for may be gone, and nothing follows what is gone.
      if (page.length === 0 && last && !state.list.includes(last)) {
        await loadPage(count)
        return
      }
      append(page)
      state.hasMore = page.length > 0 && (total ? page.length < total : isFullPage(page, count))
    } catch (error) {
      if (!own.isLatest) return
      state.isFailed = true
      showRequestFailure(error)
    } finally {
      if (own.isLatest) pageLoading.value = false
    }
  }

  /** Only bookmarks may come without a total and go on. */
  const isFullPage = (page: unknown[], count: number) =>
    listType.value === 'collect' && !isAiSimulList.value && page.length >= count

  function fetchPage(last: TranslationRecord | undefined, count: number, signal: AbortSignal) {
    const fetchList = listType.value === 'history' ? fetchRecordList : fetchFavorList
    const { recordId = '', favorId } = last ?? {}
    if (isAiSimulList.value) {
      const { searchKey, createTimeStart, createTimeEnd } = searchParams
      const params: RecordSearchParams = {
        pageSize: Math.min(count, AI_SIMUL_PAGE_SIZE),
        ...(searchKey && { searchKey }),
        recordId,
        createTimeStart,
        createTimeEnd,
        type: [AI_SIMUL_TYPE],
      }
      const options = { variant: 'ai-simul', signal }
      return fetchList<TranslationRecord>(activePlatform.value, 'simul', params, options)
    }
    const params = {
      ...searchParams,
      pageSize: count,
      recordId: listType.value === 'history' ? recordId : '',
      favorId: listType.value === 'collect' ? (favorId ?? '') : '',
      ...filters.produceExtraParams(),
    }
    return fetchList<TranslationRecord>(activePlatform.value, activeType.value, params, { signal })
  }

  function append(page: TranslationRecord[]) {
    const { list } = currentState.value
    const known = new Set(list.map(identityOf))
    for (const record of page) {
      const identity = identityOf(record)
      if (!identity || known.has(identity)) continue
      known.add(identity)
      normalizeRecord(record, isAiSimulList.value)
      if (listType.value === 'history' && record.scene === 'doc') showProgress(record)
      list.push(record)
    }
  }

  /** Takes out what is there of these entries, and fills the first page up again. */
  function remove(records: readonly TranslationRecord[]) {
    const state = currentState.value
    const gone = new Set(records.map(identityOf))
    const left = state.list.filter(record => !gone.has(identityOf(record)))
    if (left.length === state.list.length) return
    state.list = left
    if (left.length < PAGE_SIZE) void loadPage(PAGE_SIZE - left.length)
  }

  /** For the refresh button and a change of the filters. */
  function reload() {
    firstLoad.value = true
    return search()
  }

  /** An answer has shown that the list is out of date; it may come when the page has long gone. */
  function reloadIfShown() {
    if (!isCleared) void reload()
  }

  /** Forgets the records, as a change of the login must. */
  function clear() {
    turn = searches.begin()
    isCleared = true
    Object.assign(historyState, newList())
    Object.assign(favorState, newList())
    firstLoad.value = true
    pageLoading.value = false
  }

  return {
    historyState,
    favorState,
    firstLoad,
    pageLoading,
    searchParams,
    currentState,
    recordList,
    hasMore,
    identityOf,
    search,
    loadPage,
    remove,
    reload,
    reloadIfShown,
    clear,
  }
}

function showProgress(record: TranslationRecord) {
  record.transStatus = shownStatus(record.transStatus ?? '')
  if (record.transStatus === 'running') record.progress = 0
}

export type RecordLists = ReturnType<typeof createRecordLists>
