import { tell } from '../replies'
import { useUploadDrawer } from '../upload/upload-drawer'
import type { TerminologyBaseDetail } from './detail-model'

/** Opens the drawer that imports terms, unless the termbase takes none. */
export function useImportDrawer(model: TerminologyBaseDetail) {
  const drawer = useUploadDrawer({
    baseId: model.baseDetail.value.baseId,
    events: { template: 'click_detail_modelimport', ai: 'click_detail_AIimport' },
    busyTip: 'updatingTaskTip',
    isReady() {
      if (model.isFull.value) tell(model.fullWarning())
      // Somebody may have taken the termbase over meanwhile.
      return !model.isFull.value && !model.isBaseReadOnly.value
    },
  })

  async function closeUploadDrawer(refresh = false) {
    drawer.drawerOpen.value = false
    if (!refresh) return
    await model.loadDetail()
    model.cancelSelectAll()
  }

  return { ...drawer, closeUploadDrawer }
}
