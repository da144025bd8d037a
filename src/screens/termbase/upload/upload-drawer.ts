import { ref } from 'vue'
import type { Identifier } from '../../foundation/api/termbases'
import { useLatestOnly } from '../../foundation/latest-only'
import { reporter } from '../../foundation/reporter'
import { useTerminologyBaseListStore } from '../list/list-store'
import { tell, warning } from '../replies'
import type { UploadMode } from './modes'
import { baseOfTask, isRunning } from './tasks'

interface UploadDrawerOptions {
  /** The termbase that gets the terms; empty for one that is to be made. */
  baseId: Identifier
  events: Record<UploadMode, string>
  /** Key of what is said while the service still works on another file for it. */
  busyTip: string
  /** Whether it takes terms; tells the user why not. */
  isReady?: () => boolean
}

/** Opens the drawer that takes a file with terms, if there isn't one under way already. */
export function useUploadDrawer(options: UploadDrawerOptions) {
  const { baseId, events, busyTip, isReady = () => true } = options
  const store = useTerminologyBaseListStore()
  const openings = useLatestOnly()
  const drawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    reporter('J001')(events[mode])
    const turn = openings.begin()
    await store.initExtractingTaskList()
    if (!turn.isLatest) return
    const isBusy = store.extractingTaskList.list.some(
      task => isRunning(task) && baseOfTask(task) === `${baseId}`,
    )
    if (isBusy) return tell(warning(busyTip))
    if (!isReady()) return
    drawerType.value = mode
    drawerOpen.value = true
  }

  return { drawerOpen, drawerType, openUploadDrawer }
}
