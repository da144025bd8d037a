import type { Identifier } from '../../foundation/api/termbases'
import type { UploadMode } from '../upload/modes'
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

  /** The termbases that were there when the drawer opened. */
  let former: Identifier[] = []

  async function openUploadDrawer(mode: UploadMode) {
    await drawer.openUploadDrawer(mode)
    former = store.baseList.list.map(({ baseId }) => baseId)
  }

  async function closeUploadDrawer(refresh = false) {
    drawer.drawerOpen.value = false
    if (!refresh) return
    await store.initBaseList()
    store.cancelSelectAll()
    // The user has begun the next one meanwhile.
    if (drawer.drawerOpen.value) return
    // The service lists the newest first; of a file without terms it makes none.
    const created = store.baseList.list.find(
      ({ baseId, transDeviceSpecial }) => !transDeviceSpecial && !former.includes(baseId),
    )
    if (created) toDetail(created.baseId)
  }

  return { ...drawer, openUploadDrawer, closeUploadDrawer }
}
