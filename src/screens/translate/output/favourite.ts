import { computed, ref } from 'vue'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { debouncedAction } from '../../foundation/debounced-action'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { describeTranslation, reportTranslationEvent } from '../services/report'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'

/** The star of the translation on the page. */
export function useFavourite() {
  const content = useTextContentStore()
  const records = useTextTranRecordStore()
  const user = useUserStore()
  const authDialog = useAuthDialog()

  /** Shows the star while its request is on the way. */
  const isTempCollect = ref(false)
  const isCollected = computed(() => records.isCurrentFavor || isTempCollect.value)

  async function favourCurrent() {
    isTempCollect.value = true
    try {
      await records.favorRecord(records.currentRecordId, content.getRecordParams())
    } finally {
      isTempCollect.value = false
    }
  }

  function openLoginDialog() {
    toast.closeAll()
    const index = records.recordList.findIndex(
      ({ recordId }) => recordId === records.currentRecordId,
    )
    authDialog.open({ onLoginSuccess: () => void (index < 0 && favourCurrent()) })
    if (index >= 0) records.saveLoginFavorRecordIndex(index)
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
