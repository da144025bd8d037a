import { nextTick, ref } from 'vue'
import type { Identifier } from '../../foundation/api/termbases'
import { reporter } from '../../foundation/reporter'
import { tell, warning } from '../replies'
import type { UploadMode } from '../upload/modes'
import { baseOfTask, isRunning } from '../upload/tasks'
import { useTerminologyBaseListStore } from './list-store'

const events = { template: 'click_modelcreate_data', ai: 'click_AIcreate_data' }

/** Opens the drawer that makes a termbase, and then the termbase. */
export function useCreation(toDetail: (baseId: Identifier) => void) {
  const store = useTerminologyBaseListStore()
  const drawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    reporter('J001')(events[mode])
    await store.initExtractingTaskList(1)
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
