/*
 * Holds the library's search conditions and keeps them consistent: platform and device decide
 * which type tabs are in force, and the chosen type is made to fit them. A synchronous watcher
 * does this when either changes, while resetSearch applies a whole query and then checks its type
 * too. Loading the devices can change the active one, which sets off the same watcher. Requests
 * take their platform or device fields from the result through produceExtraParams.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { fetchDeviceList } from '../../foundation/api/devices'
import { holdLogin } from '../../foundation/belongings'
import { showFailure } from '../../foundation/failure'
import type { ListState } from '../../foundation/list-state'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf, RefusalError } from '../../foundation/request'
import { useUserStore } from '../../foundation/user-store'
import {
  appTypeTabs,
  type BoundDeviceOption,
  type DataCenterQuery,
  deviceIdOf,
  deviceOptionsOf,
  deviceTabsOf,
  type ListType,
  type RecordPlatform,
  type RecordType,
  type TimeFilter,
  type TypeTabs,
  webTypeTabs,
} from './record-model'

/** The same kind of record under the names of the phone app and of the devices. */
const counterparts: Record<string, Partial<Record<RecordType, RecordType>>> = {
  app: { fyj_voice: 'audio', fyj_ocr: 'ocr' },
  device: { audio: 'fyj_voice', ocr: 'fyj_ocr' },
}

/** What the user wants to see. The type always belongs to the tabs in force. */
export function createFilters() {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const user = useUserStore()

  const searchKey = ref('')
  const activePlatform = ref<RecordPlatform>('web')
  const activeTypeTabs = shallowRef<TypeTabs>(webTypeTabs)
  const activeType = ref<RecordType>('all')
  const timeFilter = ref<TimeFilter>('all')
  const listType = ref<ListType>('history')
  // Shallow, because the array is replaced as a whole; pushing into it would not update
  // isNoBindDeviceTab.
  const bindedDeviceOptions = shallowRef<BoundDeviceOption[]>([])
  const activeDevice = ref('')
  /** Until the list is known, nobody can say that there are no devices. */
  const deviceListState = ref<ListState>('waiting')

  // An empty list counts here even while it is still awaited or has failed to load;
  // deviceListState tells these cases apart.
  const isNoBindDeviceTab = computed(
    () => activePlatform.value === 'device' && bindedDeviceOptions.value.length === 0,
  )
  const isAiSimulList = computed(
    () => activePlatform.value === 'web' && activeType.value === 'ai-simul',
  )

  function tabsInForce() {
    if (activePlatform.value === 'web') return webTypeTabs
    if (activePlatform.value === 'app') return appTypeTabs
    return deviceTabsOf(activeDevice.value)
  }

  /** Nothing changes before a device is known: its tabs decide then. */
  function resumeTypeTab() {
    const tabs = tabsInForce()
    if (!tabs) return
    // Must come before the fallback below, since firstType reads these tabs and would otherwise
    // choose from the old ones.
    activeTypeTabs.value = tabs
    const type = activeType.value
    // On the app fyj_ocr becomes ocr; a type without a counterpart is kept and then tested against
    // the new tabs.
    activeType.value = counterparts[activePlatform.value]?.[type] ?? type
    if (!tabs.some(({ name }) => name === activeType.value)) activeType.value = firstType()
  }
  const firstType = () => activeTypeTabs.value[0]?.name ?? 'all'

  // At once, so that nobody ever searches with a type of other tabs.
  watch([activePlatform, activeDevice], resumeTypeTab, { flush: 'sync' })

  watch(
    () => user.isEnterpriseAccount,
    () => {
      activePlatform.value = 'web'
      // The platform watcher stays silent when the web was active already, so the type is put
      // right here as well.
      if (['simul', 'ai-simul'].includes(activeType.value)) activeType.value = 'all'
    },
  )

  function resetSearch(query: DataCenterQuery) {
    activePlatform.value = query.platform ?? 'web'
    activeDevice.value = query.activeDevice ?? bindedDeviceOptions.value[0]?.value ?? ''
    // Comes after platform and device, because setting those may let the watcher rewrite the
    // former type. The type itself is not watched, hence the call that follows: platform "app"
    // with type "fyj_voice" ends as "audio".
    activeType.value = query.type ?? firstType()
    resumeTypeTab()
    listType.value = query.listType ?? 'history'
    timeFilter.value = query.timeFilter ?? 'all'
    searchKey.value = query.searchKey ?? ''
  }

  async function initBindedDevices() {
    // Taken before the request and asked again after it: once the login has changed, neither a
    // late reply nor a late error touches the state.
    const isSameLogin = holdLogin()
    deviceListState.value = 'waiting'
    try {
      const reply = await fetchDeviceList()
      if (!isSameLogin()) return
      const options = deviceOptionsOf(dataOf(reply) ?? [])
      bindedDeviceOptions.value = options
      deviceListState.value = 'known'
      // A device that is still bound stays chosen when the list is loaded again; otherwise the
      // first one takes over and the watcher fits the tabs to it.
      if (options.some(({ value }) => value === activeDevice.value)) return
      activeDevice.value = options[0]?.value ?? ''
    } catch (error) {
      if (!isSameLogin()) return
      deviceListState.value = 'failed'
      // A refusal without a message would show nothing useful, so it gets a general text; other
      // errors are passed on as they are.
      const isSilent = error instanceof RefusalError && !error.message
      showFailure(isSilent ? globalLocaleMsg('dataCenter.fetchDeviceListFailed') : error)
    }
  }

  /** What requests carry for the platform; deleting wants to know the kind of a device's records too. */
  function produceExtraParams(isDelete = false) {
    if (activePlatform.value === 'web') return { platform: ['Web', 'PC'] }
    if (activePlatform.value === 'app') return { platform: ['Android', 'IOS'] }
    // The option's value holds model and id together: "Vessla A4 x-1" gives "x-1".
    const deviceId = deviceIdOf(activeDevice.value)
    return isDelete ? { deviceId, scene: activeType.value } : { deviceId }
  }

  return {
    searchKey,
    activePlatform,
    activeTypeTabs,
    activeType,
    timeFilter,
    listType,
    bindedDeviceOptions,
    activeDevice,
    deviceListState,
    isNoBindDeviceTab,
    isAiSimulList,
    resetSearch,
    initBindedDevices,
    produceExtraParams,
  }
}

export type Filters = ReturnType<typeof createFilters>
