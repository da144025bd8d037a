import { promiseTimeout } from '@vueuse/core'
import { computed, onScopeDispose, ref } from 'vue'
import {
  addHotwordContent,
  exportHotwordBase,
  type Glossary,
  type GlossaryType,
  getHotwordBaseDetailInfo,
  type Identifier,
  type TerminologyBase,
  type TermPair,
  updateHotwordContent,
} from '../../foundation/api/termbases'
import { useLatestOnly } from '../../foundation/latest-only'
import { dataOf } from '../../foundation/request'
import { useRowSelection } from '../../foundation/row-selection'
import { useUserStore } from '../../foundation/user-store'
import { isFrozen, isManaged } from '../kinds'
import {
  MAX_CONTENT_COUNT,
  PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT,
  PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT,
} from '../limits'
import { LoadStatus } from '../load-status'
import { baseOf, DATA_ERROR, dataError, tellFailure, warning } from '../replies'
import { whenSaved } from '../saving'
import { isNew, type TermRow, type TermTexts, textsOf } from './terms'

function readBase(base: TerminologyBase) {
  const { baseId, name, source, target, number = 0, total = 0 } = base
  return {
    baseId,
    name,
    source,
    target,
    number,
    total,
    iatNumber: base.iatNumber ?? 0,
    iatTotal: base.iatTotal ?? PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT,
    itsNumber: base.itsNumber ?? number,
    itsTotal: base.itsTotal ?? base.total ?? PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT,
    transDeviceSpecial: base.transDeviceSpecial === true,
    operationManaged: isManaged(base),
    available: !isFrozen(base),
  }
}

/** One termbase with the terms that are shown of it. */
export function useTerminologyBaseDetail(baseId: Identifier) {
  const user = useUserStore()
  const infoLoads = useLatestOnly()
  const listLoads = useLatestOnly()

  const baseDetail = ref(readBase({ baseId, name: '', source: '', target: '' }))
  const list = ref<TermRow[]>([])
  const listLoadingStatus = ref<LoadStatus>(LoadStatus.loading)
  const searchValue = ref('')
  const activeGlossaryType = ref<GlossaryType>('IAT')
  const selection = useRowSelection(
    () => list.value,
    ({ key }) => key,
  )
  /** The terms as the service has last confirmed them. */
  const cacheContentList = new Map<Identifier, TermTexts>()

  const isListLoading = computed(() => listLoadingStatus.value === LoadStatus.loading)
  const isBaseReadOnly = computed(() => isFrozen(baseDetail.value) || isManaged(baseDetail.value))
  const isPersonalDeviceGlossary = computed(
    () => user.isPersonalAccount && baseDetail.value.transDeviceSpecial,
  )
  const isRecognitionMode = computed(
    () => isPersonalDeviceGlossary.value && activeGlossaryType.value === 'IAT',
  )

  /** Whatever is begun in a glossary ends there, also when another one is open by then. */
  const openGlossary = (): Glossary => ({
    baseId,
    ...(isPersonalDeviceGlossary.value && { glossaryType: activeGlossaryType.value }),
  })

  const countField = ({ glossaryType }: Glossary) =>
    glossaryType ? ({ IAT: 'iatNumber', ITS: 'itsNumber' } as const)[glossaryType] : 'number'
  const currentContentCount = computed(() => baseDetail.value[countField(openGlossary())])
  const maxContentCount = computed(() => {
    const { iatTotal, itsTotal, total, transDeviceSpecial } = baseDetail.value
    if (isPersonalDeviceGlossary.value) return isRecognitionMode.value ? iatTotal : itsTotal
    return transDeviceSpecial ? total : MAX_CONTENT_COUNT
  })
  const isFull = computed(() => currentContentCount.value >= maxContentCount.value)
  const fullWarning = () =>
    warning(isRecognitionMode.value ? 'recognitionDataCountLimitWarn' : 'dataCountLimitWarn', {
      count: maxContentCount.value,
    })
  /** Whether there is room for one more than the terms that are stored or being typed. */
  const hasRoom = computed(
    () => currentContentCount.value + list.value.filter(isNew).length < maxContentCount.value,
  )

  /** Takes the list away at once, also before a `delay`: nobody types in a cell that is about to go. */
  async function loadDetail(delay = 0) {
    if (!baseId) return
    const turn = listLoads.begin()
    listLoadingStatus.value = LoadStatus.loading
    await promiseTimeout(delay)
    await whenSaved([baseId])
    // Whether there are glossaries is known only from the termbase itself.
    if (turn.isLatest) await loadBaseInfo()
    if (!turn.isLatest) return
    if (baseDetail.value.name) await loadBaseList()
    else listLoadingStatus.value = LoadStatus.failed
  }

  async function loadBaseInfo() {
    const turn = infoLoads.begin()
    try {
      const base = baseOf(await getHotwordBaseDetailInfo({ baseId }))
      if (turn.isLatest) baseDetail.value = readBase(base)
    } catch (error) {
      if (turn.isLatest) tellFailure(error, { [DATA_ERROR]: dataError })
    }
  }

  async function loadBaseList() {
    const turn = listLoads.begin()
    listLoadingStatus.value = LoadStatus.loading
    // Then the reply lacks nothing.
    await whenSaved([baseId])
    if (!turn.isLatest) return
    try {
      const query = { ...openGlossary(), keyword: searchValue.value }
      const terms = dataOf(await exportHotwordBase(query))
      if (!turn.isLatest) return
      cacheContentList.clear()
      const rows = terms.map(({ contentId, srcText, targetText }) => {
        const texts = { srcText, targetText: targetText ?? '' }
        cacheContentList.set(contentId, texts)
        return { key: contentId, contentId, ...texts }
      })
      // What could not be stored stays in sight, unless the service has it although its answer was lost.
      const isStored = ({ unanswered }: TermRow) =>
        rows.some(
          ({ srcText, targetText }) =>
            srcText === unanswered?.srcText && targetText === unanswered.targetText,
        )
      const failed = list.value.filter(row => row.isFailed && !isStored(row))
      list.value = [...rows, ...failed]
      listLoadingStatus.value = LoadStatus.loaded
    } catch {
      if (turn.isLatest) listLoadingStatus.value = LoadStatus.failed
    }
  }

  /** Opens the other glossary of a translator device. */
  function openGlossaryType(type: GlossaryType) {
    activeGlossaryType.value = type
    selection.cancelSelectAll()
    list.value = []
    return loadBaseList()
  }

  /** Whoever hears first that the service keeps the termbase now calls this. */
  async function refreshOperationManagedState() {
    baseDetail.value.operationManaged = true
    await loadBaseInfo()
  }

  async function updateTerminologyContent(
    glossary: Glossary,
    contentId: Identifier,
    texts: TermTexts,
  ) {
    dataOf(await updateHotwordContent({ ...glossary, contentId, ...texts }))
    cacheContentList.set(contentId, texts)
  }

  /** Stores a new term, whose row becomes that of the stored one. */
  async function addTerminologyContent(glossary: Glossary, row: TermRow) {
    const base = baseDetail.value
    const term = dataOf(await addHotwordContent({ ...glossary, ...textsOf(row) }))
    Object.assign(row, takeStored(row, term))
    // A count that has been loaded meanwhile may have the term already.
    if (baseDetail.value === base) base[countField(glossary)] += 1
    else await loadBaseInfo()
  }

  /** Makes the row of a new term that of the stored one, and answers the texts that the service has. */
  function takeStored(row: TermRow, { contentId, srcText, targetText }: TermPair) {
    const texts = { srcText: srcText ?? row.srcText, targetText: targetText ?? row.targetText }
    row.contentId = contentId
    cacheContentList.set(contentId, texts)
    return texts
  }

  /** Takes terms out of the list that the service has deleted. */
  function deleteTerminologyContent(glossary: Glossary, deleted: TermRow[]) {
    baseDetail.value[countField(glossary)] -= deleted.filter(row => !isNew(row)).length
    list.value = list.value.filter(row => !deleted.includes(row))
    for (const { contentId } of deleted) cacheContentList.delete(contentId)
  }

  // Nobody sees them any more.
  onScopeDispose(() => {
    list.value = []
  })

  return {
    baseDetail,
    list,
    listLoadingStatus,
    isListLoading,
    isBaseReadOnly,
    searchValue,
    activeGlossaryType,
    isPersonalDeviceGlossary,
    isRecognitionMode,
    currentContentCount,
    maxContentCount,
    isFull,
    fullWarning,
    hasRoom,
    openGlossary,
    openGlossaryType,
    loadDetail,
    loadBaseInfo,
    loadBaseList,
    refreshOperationManagedState,
    ...selection,
    cacheContentList,
    updateTerminologyContent,
    addTerminologyContent,
    takeStored,
    deleteTerminologyContent,
  }
}

export type TerminologyBaseDetail = ReturnType<typeof useTerminologyBaseDetail>
