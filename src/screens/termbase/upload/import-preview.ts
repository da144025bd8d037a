import { ref } from 'vue'
import {
  type GlossaryType,
  type HotwordConflictTerm,
  type HotwordImportPreview,
  type Identifier,
  submitHotwordImport,
} from '../../foundation/api/termbases'
import { dataOf } from '../../foundation/request'

export interface PreviewOptions {
  glossaryType?: GlossaryType
  /** Of the extraction that has found the terms. */
  recordId?: Identifier
  /** The import makes a termbase, which needs its name and languages. */
  includeBaseInfo?: boolean
}

/** Terms of an import that wait until the user has chosen between those with the same source. */
export function useHotwordImportPreview() {
  const previewData = ref<HotwordImportPreview>()
  const dialogVisible = ref(false)
  const submitLoading = ref(false)
  let options: PreviewOptions = {}

  /** False when nothing has to be chosen. */
  function handleUploadResult(result?: HotwordImportPreview | null, given: PreviewOptions = {}) {
    if (result?.importPreview !== true) return false
    previewData.value = result
    options = given
    dialogVisible.value = true
    return true
  }

  async function submitPreview(chosen: HotwordConflictTerm[]) {
    const preview = previewData.value
    if (!preview) return false
    const { baseId, source, target, name } = preview
    const { glossaryType, recordId, includeBaseInfo } = options
    submitLoading.value = true
    try {
      const reply = await submitHotwordImport({
        baseId,
        ...(glossaryType && { glossaryType }),
        ...(recordId && { recordId }),
        ...(includeBaseInfo && { source, target, name }),
        ...buildHotwordImportTerms(preview, chosen),
      })
      dataOf(reply)
      if (previewData.value === preview) dialogVisible.value = false
      return true
    } finally {
      submitLoading.value = false
    }
  }

  function resetImportPreview() {
    previewData.value = undefined
    dialogVisible.value = false
    submitLoading.value = false
    options = {}
  }

  return {
    previewData,
    dialogVisible,
    submitLoading,
    handleUploadResult,
    submitPreview,
    resetImportPreview,
  }
}

/** What the choice means for the termbase: where it holds the source already, that term changes. */
export function buildHotwordImportTerms(
  { normalTerms, conflictGroups }: Partial<HotwordImportPreview>,
  chosen: (HotwordConflictTerm | undefined)[],
) {
  const addTerms = [...(normalTerms ?? [])]
  const updateTerms = []
  for (const [place, group] of (conflictGroups ?? []).entries()) {
    const term = chosen[place]
    if (!term) continue
    const { srcText, targetText } = term
    const stored = group.find(({ source }) => source === 'DATABASE')
    if (stored) updateTerms.push({ contentId: stored.contentId, srcText, targetText })
    else addTerms.push({ srcText, targetText })
  }
  return { addTerms, updateTerms }
}
