import { ref, watch } from 'vue'
import {
  getHotwordBaseDetailInfo,
  queryHotwordBases,
  type TerminologyBase,
} from '../../foundation/api/termbases'
import { showFailure, showRequestFailure } from '../../foundation/failure'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'

const MOST_BASES = 40
export const NO_TERMBASE = 'none'

/** The termbase that a translation is to use; one that was frozen meanwhile is not taken. */
export function useTermbaseChoice() {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const user = useUserStore()
  const loads = useLatestOnly()
  const choices = useLatestOnly()

  /** Undefined until they are known. */
  const termbases = ref<TerminologyBase[]>()
  const isListFailed = ref(false)
  const terminologyBase = ref(NO_TERMBASE)

  async function getTerminologyBaseList() {
    const turn = loads.begin()
    isListFailed.value = false
    try {
      const bases = dataOf(await queryHotwordBases({ pageNumber: 1, pageSize: MOST_BASES }))
      if (!turn.isLatest) return
      termbases.value = (bases ?? []).filter(
        ({ transDeviceSpecial, available }) => !transDeviceSpecial && available !== false,
      )
    } catch (error) {
      if (!turn.isLatest) return
      isListFailed.value = true
      showRequestFailure(error)
    }
  }

  /** Tells whether the last choice stands; only there as long as the service has not answered. */
  let pending: Promise<boolean> | undefined

  async function changeTerminologyBase(baseId: string) {
    const choice = choose(baseId)
    pending = choice
    await choice
    if (pending === choice) pending = undefined
  }

  /** False when a choice that was still being checked could not be taken. */
  async function whenChosen() {
    let isTaken = true
    // Another one may be chosen meanwhile.
    while (pending) isTaken = await pending
    return isTaken
  }

  async function choose(baseId: string) {
    const turn = choices.begin()
    if (baseId === NO_TERMBASE) {
      terminologyBase.value = NO_TERMBASE
      return true
    }
    try {
      const base = dataOf(await getHotwordBaseDetailInfo({ baseId }))
      if (!turn.isLatest) return true
      if (!base) {
        showFailure()
        return false
      }
      if (base.available === false) {
        termbases.value = termbases.value?.filter(base => `${base.baseId}` !== baseId)
        terminologyBase.value = NO_TERMBASE
        toast.warning(globalLocaleMsg('terminologyDatabase.frozenReadOnlyTip'))
        return false
      }
      terminologyBase.value = baseId
      return true
    } catch (error) {
      if (!turn.isLatest) return true
      showRequestFailure(error)
      return false
    }
  }

  // Documents may be added with the sign-in to the user's other account, which has termbases of its own.
  let { account } = user
  watch(
    () => user.account,
    present => {
      if (!present || present === account) return
      account = present
      choices.cancel()
      terminologyBase.value = NO_TERMBASE
      termbases.value = undefined
      void getTerminologyBaseList()
    },
  )

  return {
    termbases,
    isListFailed,
    terminologyBase,
    getTerminologyBaseList,
    changeTerminologyBase,
    whenChosen,
  }
}
