import { ref } from 'vue'
import { useLatestOnly } from '../../foundation/latest-only'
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
  const openings = useLatestOnly()
  const isDrawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    if (model.isBaseReadOnly.value) return
    reporter('J001')(events[mode])
    const turn = openings.begin()
    await store.initExtractingTaskList(1)
    if (!turn.isLatest) return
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
