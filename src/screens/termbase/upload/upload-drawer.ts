import { ref } from 'vue'
import { type Identifier, queryHotwordBaseExtractList } from '../../foundation/api/termbases'
import { useLatestOnly } from '../../foundation/latest-only'
import { reporter } from '../../foundation/reporter'
import { dataOf } from '../../foundation/request'
import { tell, tellFailure, warning } from '../replies'
import type { UploadMode } from './modes'
import { baseOfTask, isRunning } from './tasks'

const TASKS = { pageNumber: 1, pageSize: 20 }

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
  const openings = useLatestOnly()
  const drawerOpen = ref(false)
  const drawerType = ref<UploadMode>('ai')

  async function openUploadDrawer(mode: UploadMode) {
    reporter('J001')(events[mode])
    const turn = openings.begin()
    const isBusy = await hasTask()
    if (!turn.isLatest) return
    if (isBusy) return tell(warning(busyTip))
    if (!isReady()) return
    drawerType.value = mode
    drawerOpen.value = true
  }

  async function hasTask() {
    try {
      const tasks = dataOf(await queryHotwordBaseExtractList(TASKS)) ?? []
      return tasks.some(task => isRunning(task) && baseOfTask(task) === `${baseId}`)
    } catch (error) {
      tellFailure(error)
      return false
    }
  }

  return { drawerOpen, drawerType, openUploadDrawer }
}
