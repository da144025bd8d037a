import type { Identifier } from '../../foundation/api/termbases'
import { LoadStatus } from '../load-status'
import { useUploadDrawer } from '../upload/upload-drawer'
import { useTerminologyBaseListStore } from './list-store'

/** Opens the drawer that makes a termbase, and then the termbase. */
export function useCreation(toDetail: (baseId: Identifier) => void) {
  const store = useTerminologyBaseListStore()
  const drawer = useUploadDrawer({
    baseId: '',
    events: { template: 'click_modelcreate_data', ai: 'click_AIcreate_data' },
    busyTip: 'creatingTaskTip',
  })

  async function closeUploadDrawer(refresh = false) {
    drawer.drawerOpen.value = false
    if (!refresh) return
    const isKnown = store.listStatus === LoadStatus.loaded
    const former = store.baseList.list.map(({ baseId }) => baseId)
    await store.initBaseList()
    store.cancelSelectAll()
    // The user has begun the next one meanwhile.
    if (drawer.drawerOpen.value || !isKnown) return
    // The service lists the newest first; of a file without terms it makes none.
    const created = store.baseList.list.find(
      ({ baseId, transDeviceSpecial }) => !transDeviceSpecial && !former.includes(baseId),
    )
    if (created) toDetail(created.baseId)
  }

  return { ...drawer, closeUploadDrawer }
}
