import { nextTick, ref } from 'vue'
import type { Identifier } from '../../foundation/api/termbases'
import { useLatestOnly } from '../../foundation/latest-only'
import { reporter } from '../../foundation/reporter'
import { tell, warning } from '../replies'
import type { UploadMode } from '../upload/modes'
import { baseOfTask, isRunning } from '../upload/tasks'
import { useTerminologyBaseListStore } from './list-store'

const events = { template: 'click_modelcreate_data', ai: 'click_AIcreate_data' }

/** Opens the drawer that makes a termbase, and then the termbase. */
export function useCreation(toDetail: (baseId: Identifier) => void) {
  const store = useTerminologyBaseListStore()
  const openings = useLatestOnly()
  const drawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    reporter('J001')(events[mode])
    const turn = openings.begin()
    await store.initExtractingTaskList(1)
    if (!turn.isLatest) return
    const isCreating = store.extractingTaskList.list.some(
      task => isRunning(task) && baseOfTask(task) === '',
    )
    if (isCreating) return tell(warning('creatingTaskTip'))
    drawerType.value = mode
    drawerOpen.value = true
  }

  async function closeUploadDrawer(refresh = false) {
    drawerOpen.value = false
    if (!refresh) return
    await store.initBaseList()
    store.cancelSelectAll()
    await nextTick()
    // The service lists the newest first.
    const created = store.baseList.list.find(({ transDeviceSpecial }) => !transDeviceSpecial)
    if (created) toDetail(created.baseId)
  }

  return { drawerOpen, drawerType, openUploadDrawer, closeUploadDrawer }
}
