import { ref } from 'vue'
import { reporter } from '../../foundation/reporter'
import { useTerminologyBaseListStore } from '../list/list-store'
import { tell, warning } from '../replies'
import type { UploadMode } from '../upload/modes'
import { baseOfTask, isRunning } from '../upload/tasks'
import type { TerminologyBaseDetail } from './detail-model'

const events = { ai: 'click_detail_AIimport', template: 'click_detail_modelimport' }

/** Opens the drawer that imports terms, unless the termbase is full or an import is under way. */
export function useImportDrawer(model: TerminologyBaseDetail) {
  const store = useTerminologyBaseListStore()
  const isDrawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    if (model.isBaseReadOnly.value) return
    reporter('J001')(events[mode])
    await store.initExtractingTaskList(1)
    const { baseId } = model.baseDetail.value
    const isImporting = store.extractingTaskList.list.some(
      task => isRunning(task) && baseOfTask(task) === `${baseId}`,
    )
    if (isImporting) return tell(warning('updatingTaskTip'))
    if (model.isFull.value) return tell(model.fullWarning())
    // Somebody may have taken the termbase over meanwhile.
    if (model.isBaseReadOnly.value) return
    drawerType.value = mode
    isDrawerOpen.value = true
  }

  async function closeUploadDrawer(refresh = false) {
    isDrawerOpen.value = false
    if (!refresh) return
    await model.loadDetail()
    model.cancelSelectAll()
  }

  return { isDrawerOpen, drawerType, openUploadDrawer, closeUploadDrawer }
}
