import { ref } from 'vue'
import { showFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import { isCanceled, RefusalError } from '../../foundation/request'
import { useDataCenterStore } from '../library/data-center-store'
import { showRefusal } from '../library/failures'
import type { TranslationRecord } from '../library/record-model'
import { placeholderOf, type RecordDetail } from './detail-model'
import { fetchDetail } from './fetch-detail'

/** The record in the drawer. Of overlapping loads only the latest one counts. */
export function useShownRecord() {
  const store = useDataCenterStore()
  const shown = ref<RecordDetail>()
  const loads = useLatestOnly()
  let running: { id: string; kind: 'record' | 'refresh' } | undefined
  /** Something has changed since the running refresh was sent. */
  let isOutdated = false

  const idOf = ({ recordId, favorId }: TranslationRecord) =>
    store.listType === 'history' ? recordId : favorId

  async function load(id: string, kind: 'record' | 'refresh') {
    const turn = loads.begin()
    running = { id, kind }
    const former = shown.value && store.identityOf(shown.value)
    const bookmark = shown.value?.favorId
    const wasChanging = store.currentState.loading
    try {
      const detail = await fetchDetail(id, turn.signal)
      if (!turn.isLatest) return
      // The user may be changing the bookmark, or have done so while the details were on their way.
      const { favor, favorId } = shown.value ?? {}
      const isChanged = wasChanging || store.currentState.loading || favorId !== bookmark
      const isNewer = store.identityOf(detail) === former && isChanged
      shown.value = { ...detail, ...(isNewer && { favor, favorId }) }
    } catch (error) {
      if (!turn.isLatest || isCanceled(error)) return
      store.closeCardDrawer()
      if (!(error instanceof RefusalError)) return showFailure(error)
      void store.reload()
      showRefusal(error.code)
    } finally {
      if (turn.isLatest) running = undefined
    }
  }

  function open(item: TranslationRecord) {
    shown.value = placeholderOf(item)
    return load(idOf(item) ?? '', 'record')
  }

  const neighbours = {
    previous: { history: 'preRecordId', collect: 'preFavorId' },
    next: { history: 'nextRecordId', collect: 'nextFavorId' },
  } as const

  const neighbourOf = (side: 'previous' | 'next') =>
    shown.value?.[neighbours[side][store.listType]] || undefined

  /** Asked for again before it has come, a record is not begun anew: it would never arrive. */
  async function goTo(id: string) {
    if (running?.kind !== 'record' || running.id !== id) await load(id, 'record')
  }

  /** Asked for while another record is on its way, it has nothing more to refresh. */
  async function refresh() {
    if (running?.kind === 'refresh') isOutdated = true
    const id = shown.value && idOf(shown.value)
    if (running || !id) return
    do {
      isOutdated = false
      await load(id, 'refresh')
    } while (isOutdated && !running && shown.value && idOf(shown.value) === id)
  }

  function cancel() {
    loads.cancel()
    running = undefined
    isOutdated = false
  }

  return {
    shown,
    open,
    neighbourOf,
    goTo,
    refresh,
    cancel,
  }
}
