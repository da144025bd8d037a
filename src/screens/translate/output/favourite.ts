import { computed, ref } from 'vue'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { holdOwner } from '../../foundation/belongings'
import { debouncedAction } from '../../foundation/debounced-action'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { describeTranslation, reportTranslationEvent } from '../services/report'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'

/** The star of the translation that is shown. */
export function useStar() {
  const content = useTextContentStore()
  const records = useTextTranRecordStore()

  /** The text whose star is on its way to the service; another one may be shown by then. */
  const tempCollect = ref<string>()
  const isCollected = computed(
    () => records.isCurrentFavor || tempCollect.value === content.getRecordParams().srcText,
  )

  async function favourCurrent() {
    const params = content.getRecordParams()
    tempCollect.value = params.srcText
    try {
      await records.favorRecord(records.currentRecordId, params)
    } finally {
      if (tempCollect.value === params.srcText) tempCollect.value = undefined
    }
  }

  return { isCollected, favourCurrent }
}

/** The star on the page, which also tells what becomes of it. */
export function useFavourite() {
  const content = useTextContentStore()
  const records = useTextTranRecordStore()
  const user = useUserStore()
  const authDialog = useAuthDialog()
  const { isCollected, favourCurrent } = useStar()

  function openLoginDialog() {
    toast.closeAll()
    // Another user finds no text here.
    const isSameOwner = holdOwner()
    authDialog.open({ onLoginSuccess: () => void (isSameOwner() && favourCurrent()) })
  }

  const { run: handleCollect } = debouncedAction(async () => {
    if (!user.isLoggedIn) return openLoginDialog()
    if (records.isCurrentFavor && records.currentRecordId) {
      void records.unFavorRecord(records.currentRecordId)
      reportTranslationEvent('click_result_withdrawbookmark')
      return
    }
    reportTranslationEvent('click_result_bookmark', describeTranslation(content.getRecordParams()))
    await favourCurrent()
  })

  return { isCollected, handleCollect }
}
