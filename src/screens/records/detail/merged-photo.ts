import { computed, ref, watch } from 'vue'
import { mergeTwoImages } from '../../foundation/images'
import { useLatestOnly } from '../../foundation/latest-only'
import type { RecordDetail } from './detail-model'

/** The photo of a record, with its translation laid over it as soon as the two are one picture. */
export function useMergedPhoto(record: () => RecordDetail) {
  const merged = ref('')
  const merges = useLatestOnly()

  watch(
    record,
    async ({ ocrType, srcImageUrl, targetImageUrl }) => {
      if (ocrType !== 'DAUB' || merged.value || !srcImageUrl || !targetImageUrl) return
      const turn = merges.begin()
      try {
        const picture = await mergeTwoImages(srcImageUrl, targetImageUrl)
        if (turn.isLatest) merged.value = picture
      } catch (error) {
        console.warn('The photo is shown without its translation:', error)
      }
    },
    { immediate: true },
  )

  return computed(() => merged.value || (record().srcImageUrl ?? ''))
}
