import { computed, onScopeDispose, ref } from 'vue'
import {
  addHotwordContent,
  exportHotwordBase,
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
import {
  DATA_ERROR,
  dataError,
  FULL,
  isOperationManaged,
  isRefusal,
  NOT_COMPLIANT,
  OPERATION_MANAGED,
  REPEATED,
  TOO_LONG,
  tellFailure,
  warning,
} from '../replies'
import { createChangeQueue } from './change-queue'
import { whenLeft } from './open-editors'
import {
  COLUMNS,
  type Column,
  createRow,
  type Glossary,
  isBlank,
  isNew,
  isSame,
  type TermRow,
  type TermTexts,
  textsOf,
} from './terms'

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

interface TermChange extends Partial<TermTexts> {
  glossary: Glossary
  /** What the service was known to hold when the change was made; kept up to date. */
  saved?: TermTexts
  edited?: TermRow
}

/** One termbase with the terms that are shown of it, and what the service is known to hold of them. */
export function useTerminologyBaseDetail(baseId: Identifier) {
  const user = useUserStore()
  const { account } = user
  /** A user may have two accounts, each with its own termbases. */
  const isSameAccount = () => user.account === account
  const infoLoads = useLatestOnly()
  const listLoads = useLatestOnly()

  const baseDetail = ref(readBase({ baseId, name: '', source: '', target: '' }))
  const list = ref<TermRow[]>([])
  const listLoadingStatus = ref<LoadStatus>(LoadStatus.loading)
  const searchValue = ref('')
  const activeGlossaryType = ref<GlossaryType>('IAT')
  const { selectedIds: selectedRowList, ...selection } = useRowSelection(
    () => list.value,
    ({ contentId }) => contentId,
  )

  /** The terms as the service has last confirmed them. */
  const cacheContentList = new Map<Identifier, TermTexts>()
  /** The terms that the service has shown so far, whatever was searched for. */
  const seen = new Set<Identifier>()
  /** The terms whose last change the service hasn't confirmed: it may have it all the same. */
  const unclear = new Set<Identifier>()
  /** How often the service has confirmed a change: a list that it sent before lacks it. */
  let changes = 0
  let isKnown = false
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
  })

  const isListLoading = computed(() => listLoadingStatus.value === LoadStatus.loading)
  const isBaseReadOnly = computed(() => isFrozen(baseDetail.value) || isManaged(baseDetail.value))
  const isPersonalDeviceGlossary = computed(
    () => user.isPersonalAccount && baseDetail.value.transDeviceSpecial,
  )
  const isRecognitionMode = computed(
    () => isPersonalDeviceGlossary.value && activeGlossaryType.value === 'IAT',
  )
  const glossaryType = computed(() =>
    isPersonalDeviceGlossary.value ? activeGlossaryType.value : undefined,
  )

  const countField = ({ glossaryType }: Pick<Glossary, 'glossaryType'>) =>
    glossaryType ? ({ IAT: 'iatNumber', ITS: 'itsNumber' } as const)[glossaryType] : 'number'
  const currentContentCount = computed(
    () => baseDetail.value[countField({ glossaryType: glossaryType.value })],
  )
  const maxContentCount = computed(() => {
    const { iatTotal, itsTotal, total, transDeviceSpecial } = baseDetail.value
    if (glossaryType.value) return glossaryType.value === 'IAT' ? iatTotal : itsTotal
    return transDeviceSpecial ? total : MAX_CONTENT_COUNT
  })
  const isFull = computed(() => currentContentCount.value >= maxContentCount.value)
  const fullWarning = () =>
    warning(isRecognitionMode.value ? 'recognitionDataCountLimitWarn' : 'dataCountLimitWarn', {
      count: maxContentCount.value,
    })

  /** The rows of terms that the service hasn't got yet. */
  const newRows = computed(() => list.value.filter(isNew))
  /** The last row, while its term is new. */
  const addRow = computed(() => {
    const last = list.value.at(-1)
    return last && isNew(last) ? last : undefined
  })
  const hasRoom = computed(
    () => currentContentCount.value + newRows.value.length < maxContentCount.value,
  )

  /** Whatever is begun in a glossary ends there, also when another one is open by then. */
  const openGlossary = (): Glossary => ({
    baseId: baseDetail.value.baseId,
    ...(glossaryType.value && { glossaryType: glossaryType.value }),
  })
  const isOpen = (glossary: Glossary) => !isLeft && glossary.glossaryType === glossaryType.value

  async function loadDetail() {
    if (!baseId) return
    listLoadingStatus.value = LoadStatus.loading
    // An editor that was left a moment ago may still be sending terms, which the list would lack.
    await whenLeft(baseId)
    // Whether there are glossaries is known only from the termbase itself.
    await loadBaseInfo()
    if (isKnown) await loadBaseList()
  }

  async function loadBaseInfo() {
    const turn = infoLoads.begin()
    try {
      const base = dataOf(await getHotwordBaseDetailInfo({ baseId }))
      if (!turn.isLatest) return
      baseDetail.value = readBase(base)
      isKnown = true
    } catch (error) {
      if (!turn.isLatest) return
      tellFailure(error, { [DATA_ERROR]: dataError })
      if (!isKnown) listLoadingStatus.value = LoadStatus.failed
    }
  }

  async function loadBaseList() {
    const turn = listLoads.begin()
    const changesBefore = changes
    listLoadingStatus.value = LoadStatus.loading
    try {
      const query = { ...openGlossary(), keyword: searchValue.value }
      const terms = dataOf(await exportHotwordBase(query))
      if (!turn.isLatest) return
      if (changes !== changesBefore) return await loadBaseList()
      cacheContentList.clear()
      const rows = terms.map(({ contentId, srcText, targetText }) => {
        const texts = { srcText, targetText: targetText ?? '' }
        cacheContentList.set(contentId, texts)
        seen.add(contentId)
        return { key: contentId, contentId, ...texts }
      })
      // New terms that are typed already stay, whatever is searched for.
      list.value = [...rows, ...newRows.value.filter(row => !isBlank(row))]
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
    cacheContentList.clear()
    return loadBaseList()
  }

  /** Whoever hears first that the service keeps the termbase now calls this. */
  async function refreshOperationManagedState() {
    baseDetail.value.operationManaged = true
    await loadBaseInfo()
  }

  /** Tells why a change was refused, and finds out what has become of the termbase. */
  async function handleRefusal(error: unknown): Promise<never> {
    if (!isSameAccount()) throw error
    if (isOperationManaged(error)) await refreshOperationManagedState()
    if (isRefusal(error, FULL)) await loadBaseInfo()
    const isOnlyFrozen = isFrozen(baseDetail.value) && !isManaged(baseDetail.value)
    tellFailure(error, {
      [OPERATION_MANAGED]: warning(
        isOnlyFrozen ? 'frozenReadOnlyTip' : 'operationManagedReadOnlyTip',
      ),
      [NOT_COMPLIANT]: warning('terminologySensitiveWarn'),
      [REPEATED]: warning(
        isRecognitionMode.value ? 'recognitionTerminologyRepeatWarn' : 'terminologyRepeatWarn',
      ),
      [TOO_LONG]: warning('characterCountLimitWarn'),
      [FULL]: fullWarning(),
      [DATA_ERROR]: dataError,
    })
    throw error
  }

  const queue = createChangeQueue<TermChange>(
    async (contentId, { glossary, saved, edited, ...change }) => {
      const known = saved ?? (edited && textsOf(edited))
      const texts = { srcText: '', targetText: '', ...known, ...change }
      const isStored = saved && isSame(saved, texts) && !unclear.has(contentId)
      if (!isSameAccount() || isStored) return
      unclear.add(contentId)
      await updateHotwordContent({ ...glossary, contentId, ...texts })
        .then(dataOf)
        .catch(handleRefusal)
      unclear.delete(contentId)
      changes += 1
      showChange(contentId, texts, edited)
      if (saved) Object.assign(saved, texts)
    },
  )

  /**
   * Stores changed texts of a term, and leaves a text that doesn't change as the service has it. The
   * row in which it was edited keeps what the user has typed since.
   */
  const updateTerminologyContent = (
    glossary: Glossary,
    contentId: Identifier,
    change: Partial<TermTexts>,
    edited?: TermRow,
  ) => queue.add(contentId, { glossary, saved: cacheContentList.get(contentId), edited, ...change })

  /** The list may have been loaded since the change, and its reply may be older. */
  function showChange(contentId: Identifier, texts: TermTexts, edited?: TermRow) {
    const shown = list.value.find(row => row.contentId === contentId)
    const cached = cacheContentList.get(contentId)
    if (!shown || !cached) return
    if (shown !== edited) takeOver(shown, cached, texts)
    Object.assign(cached, texts)
  }

  /** Stores a new term; its row, if it is still shown, becomes that of the stored one. */
  async function addTerminologyContent(glossary: Glossary, row: TermRow, sent: TermTexts) {
    const base = baseDetail.value
    const term = await addHotwordContent({ ...glossary, ...sent })
      .then(dataOf)
      .catch(handleRefusal)
    takeStored(glossary, row, sent, term)
    // A count that has been loaded meanwhile may have the term already.
    if (baseDetail.value === base) base[countField(glossary)] += 1
    else await loadBaseInfo()
  }

  /** Whether the service has got a term since the list was loaded, from elsewhere or without telling. */
  const isNews = ({ contentId }: TermPair) => !seen.has(contentId)

  const isUnclear = ({ contentId }: TermPair) => unclear.has(contentId)

  /** Lets the row of a new term become that of the stored one. */
  function takeStored(glossary: Glossary, row: TermRow, sent: TermTexts, term: TermPair) {
    changes += 1
    const { contentId, srcText, targetText } = term
    const stored = { srcText: srcText ?? sent.srcText, targetText: targetText ?? sent.targetText }
    const isSelected = selection.isSelected(row)
    row.contentId = contentId
    if (isSelected) selection.toggleRowSelect(row)
    for (const column of Object.keys(sent) as Column[]) {
      if (row[column] === sent[column]) row[column] = stored[column]
    }
    cacheContentList.set(contentId, stored)
    seen.add(contentId)
    if (isOpen(glossary)) showAdded(row)
  }

  /** The list may have been loaded since the term was sent, with the term or without its row. */
  function showAdded(row: TermRow) {
    const { contentId } = row
    const loaded = list.value.findIndex(one => one !== row && one.contentId === contentId)
    if (list.value.includes(row)) {
      if (loaded >= 0) list.value.splice(loaded, 1)
    } else if (loaded < 0) {
      list.value.splice(list.value.length - newRows.value.length, 0, row)
    }
  }

  /** Takes terms out of the list that the service has deleted. */
  function deleteTerminologyContent(glossary: Glossary, deletedIds: Identifier[]) {
    changes += 1
    const storedIds = deletedIds.filter(contentId => !isNew({ contentId }))
    baseDetail.value[countField(glossary)] -= storedIds.length
    if (!isOpen(glossary)) return
    const deleted = new Set(deletedIds)
    list.value = list.value.filter(({ contentId }) => !deleted.has(contentId))
    for (const id of deletedIds) cacheContentList.delete(id)
  }

  /** Shows rows of new terms, ahead of the one in which the user may be typing. */
  function showNew(rows: TermRow[]) {
    list.value.splice(list.value.length - newRows.value.length, 0, ...rows)
  }

  function openAddRow() {
    list.value.push(createRow())
    return addRow.value!
  }

  function removeRow(row: TermRow) {
    const at = list.value.indexOf(row)
    if (at >= 0) list.value.splice(at, 1)
  }

  return {
    baseDetail,
    list,
    listLoadingStatus,
    isListLoading,
    isBaseReadOnly,
    searchValue,
    activeGlossaryType,
    glossaryType,
    isPersonalDeviceGlossary,
    isRecognitionMode,
    currentContentCount,
    maxContentCount,
    isFull,
    fullWarning,
    openGlossary,
    openGlossaryType,
    isOpen,
    isSameAccount,
    changeCount: () => changes,
    loadDetail,
    loadBaseInfo,
    loadBaseList,
    refreshOperationManagedState,
    selectedRowList,
    ...selection,
    cacheContentList,
    updateTerminologyContent,
    whenSent: queue.whenSent,
    addTerminologyContent,
    isNews,
    isUnclear,
    takeStored,
    deleteTerminologyContent,
    addRow,
    hasRoom,
    showNew,
    openAddRow,
    removeRow,
  }
}

export type TerminologyBaseDetail = ReturnType<typeof useTerminologyBaseDetail>

/** Shows what the service has now, except where the user has typed something else. */
function takeOver(row: TermRow, former: TermTexts, texts: TermTexts) {
  for (const column of COLUMNS) {
    if (row[column] === former[column]) row[column] = texts[column]
  }
}
