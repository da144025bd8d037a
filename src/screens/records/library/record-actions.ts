import { computed, reactive, ref } from 'vue'
import {
  exportFavorRecordText,
  exportSimulRecordText,
  fetchFavorDetail,
  fetchRecordDetail,
  type SimulExportRequest,
} from '../../foundation/api/records'
import { holdOwner } from '../../foundation/belongings'
import { downloadRemoteFileByBlob, handleDocFileDownload } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useDataCenterStore } from './data-center-store'
import type { RecordOutcome } from './record-changes'
import {
  type RecordPlace,
  reportBookmark,
  reportLibraryEvent,
  reportRecordEvent,
} from './record-events'
import { simulTitleOf } from './record-labels'
import type { TranslationRecord } from './record-model'

/** The forms in which a translated document can be had. */
export interface DocumentFiles {
  fileType?: string
  wordUrl?: string
  excelUrl?: string
  pptUrl?: string
  pdfUrl?: string
}

type InterpretationDetail = Pick<TranslationRecord, 'title' | 'createTime'> & {
  sourceAudioUrl?: string
}

/** Which address of a document's details holds it in its own form, and what events call that form. */
const forms: Partial<Record<string, { address: keyof DocumentFiles; format: string }>> = {
  doc: { address: 'wordUrl', format: 'docx' },
  docx: { address: 'wordUrl', format: 'docx' },
  xls: { address: 'excelUrl', format: 'xlsx' },
  xlsx: { address: 'excelUrl', format: 'xlsx' },
  ppt: { address: 'pptUrl', format: 'pptx' },
  pptx: { address: 'pptUrl', format: 'pptx' },
  pdf: { address: 'pdfUrl', format: 'pdf' },
}

export interface RecordHost {
  place: RecordPlace
  /** The record as it is shown now. */
  record: () => TranslationRecord | undefined
  /** The document's details, where the host has them already. */
  files?: () => DocumentFiles | undefined
  /** The record has been deleted, or taken out of the list of bookmarks that it was opened from. */
  onGone?: () => void
}

/** The hosts that fetch or save a file. Cards come and go while the list is scrolled, so it stands here. */
const savingHosts = reactive(new Set<string>())

/** What a user can do with one record, from its card and from its details alike. */
export function useRecordActions({ place, record: shown, files, onGone }: RecordHost) {
  const store = useDataCenterStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const isDialogVisible = ref(false)
  const dialogType = ref<'delete' | 'uncollect'>(place === 'list' ? 'delete' : 'uncollect')

  /** What the question is about: the details may have moved on to the next record before the answer. */
  let asked: TranslationRecord | undefined

  function ask(type: 'delete' | 'uncollect', record: TranslationRecord) {
    asked = record
    dialogType.value = type
    isDialogVisible.value = true
  }

  /** The details may have been loaded anew meanwhile: they take the outcome over. */
  async function changeBookmark(
    record: TranslationRecord,
    change: (record: TranslationRecord) => Promise<RecordOutcome>,
  ) {
    const outcome = await change(record)
    const present = shown()
    if (outcome === 'dropped' || !present || present === record) return
    if (present.recordId !== record.recordId) return
    Object.assign(present, { favor: record.favor, favorId: record.favorId })
  }

  function collect() {
    const record = shown()
    if (!record) return
    reportBookmark('bookmark', store.activePlatform, place, record)
    void changeBookmark(record, store.collectItem)
  }

  function unCollect() {
    const record = shown()
    if (!record) return
    if (store.listType === 'collect') return ask('uncollect', record)
    reportBookmark('withdrawbookmark', store.activePlatform, place, record)
    void changeBookmark(record, store.unCollectItem)
  }

  /** A document that was never translated goes without a question. */
  function remove() {
    const record = shown()
    if (!record) return
    if (record.scene === 'doc' && record.transStatus === 'failed')
      return void takeOut(record, 'delete')
    ask('delete', record)
  }

  async function confirmDialog() {
    const record = asked
    if (!record) return
    const type = dialogType.value
    if (type === 'uncollect') {
      reportBookmark('withdrawbookmark', store.activePlatform, place, record)
    } else if (place === 'detail' && record.scene === 'ai-simul') {
      reportLibraryEvent('click_AVantra_delete_webdetail')
    }
    await takeOut(record, type)
  }

  async function takeOut(record: TranslationRecord, type: 'delete' | 'uncollect') {
    const identity = store.identityOf(record)
    const outcome = await (type === 'delete'
      ? store.deleteItem(record)
      : store.unCollectItem(record))
    // Without an answer the question stays, to be answered again.
    if (outcome === 'done' || outcome === 'refused') isDialogVisible.value = false
    const present = shown()
    if (outcome === 'done' && present && store.identityOf(present) === identity) onGone?.()
  }

  /** Of a PDF the user chooses between two forms; other documents come in their own. */
  async function downloadDocument(choice?: 'pdf' | 'word') {
    const record = shown()
    if (!record || savingHosts.has(hostKey(record))) return
    const { fileType = '' } = record
    const format =
      place === 'detail'
        ? (choice ?? fileType)
        : (forms[choice === 'word' ? 'docx' : (choice ?? fileType)]?.format ?? 'docx')
    reportRecordEvent('click_document_download_web', record, { document_result_format: format })
    try {
      const found =
        files?.() ??
        (await whileSaving(record, () => fetchDetail<DocumentFiles>(record, 'web', 'doc')))
      const address = forms[choice === 'word' ? 'docx' : (choice ?? found.fileType ?? '')]?.address
      if (address) await handleDocFileDownload(found[address] ?? '')
    } catch (error) {
      showFailure(error)
    }
  }

  async function whileSaving<Result>(record: TranslationRecord, work: () => Promise<Result>) {
    const key = hostKey(record)
    savingHosts.add(key)
    try {
      return await work()
    } finally {
      savingHosts.delete(key)
    }
  }

  async function fetchDetail<Detail>(
    { recordId, favorId }: TranslationRecord,
    platform: string,
    type: string,
  ) {
    const reply =
      store.listType === 'history'
        ? await fetchRecordDetail<Detail>(platform, type, { recordId })
        : await fetchFavorDetail<Detail>(platform, type, { favorId: favorId ?? '' })
    return dataOf(reply)
  }

  const hostKey = (record: TranslationRecord) =>
    `${place}:${store.listType}:${store.identityOf(record)}`

  const isSaving = computed(() => {
    const record = shown()
    return record !== undefined && savingHosts.has(hostKey(record))
  })

  /** Saves an interpretation's recording or its bilingual document. */
  async function exportSimul(choice: 'audio' | 'doc') {
    const record = shown()
    if (!record || savingHosts.has(hostKey(record))) return
    reportExport(choice, record)
    // The list, and the record in the drawer, may be others when the service has answered.
    const asked = { ...record }
    const isSameOwner = holdOwner()
    const save = choice === 'audio' ? saveAudio : saveText
    try {
      await whileSaving(record, () => save(asked, isSameOwner))
    } catch (error) {
      if (isSameOwner()) showFailure(error)
    }
  }

  function reportExport(choice: 'audio' | 'doc', record: TranslationRecord) {
    const isAi = record.scene === 'ai-simul'
    const id = isAi
      ? `click_AVantra_${choice === 'audio' ? 'downloadaudio' : 'downloadfile'}_web${place}`
      : `click_Aivantra_${choice === 'audio' ? 'downloadvideo' : 'downloadtext'}`
    reportRecordEvent(id, record)
  }

  async function saveAudio(record: TranslationRecord, isSameOwner: () => boolean) {
    const { link, named } = await findAudio(record)
    if (!link) return showNothing()
    const end = store.startExportSimulAudio(record)
    try {
      await downloadRemoteFileByBlob(link, `${simulTitleOf(named)}.mp3`, isSameOwner)
    } finally {
      end()
    }
  }

  async function findAudio(record: TranslationRecord) {
    if (record.scene === 'ai-simul') {
      return { link: await requestExport(record, 'export_source_audio_type'), named: record }
    }
    const found = await fetchDetail<InterpretationDetail>(record, store.activePlatform, 'simul')
    const { title, createTime } = record
    const own = { title: found.title || title, createTime: found.createTime || createTime }
    return { link: found.sourceAudioUrl, named: place === 'list' ? own : record }
  }

  async function saveText(record: TranslationRecord, isSameOwner: () => boolean) {
    const isAi = record.scene === 'ai-simul'
    const type = isAi ? 'export_call_bilingual_text_type' : 'export_bilingual_text_type'
    const link = await requestExport(record, type)
    if (!link) return showNothing()
    await downloadRemoteFileByBlob(link, `${simulTitleOf(record)}.docx`, isSameOwner)
  }

  /** Without an id, as without a link in the reply, there is nothing to save. */
  async function requestExport(record: TranslationRecord, type: SimulExportRequest['type']) {
    const { recordId, favorId, scene } = record
    const options = scene === 'ai-simul' ? { variant: 'ai-simul' } : undefined
    const isHistory = store.listType === 'history'
    if (isHistory ? !recordId : !favorId) return undefined
    const reply = isHistory
      ? await exportSimulRecordText({ recordId, type }, options)
      : await exportFavorRecordText({ favorId: favorId ?? '', type }, options)
    return dataOf(reply)?.downloadLink
  }

  const showNothing = () => toast.warning(globalLocaleMsg('common.emptyContent'))

  function showFailure(error: unknown) {
    console.error(place === 'list' ? '[card]' : '[card-drawer]', error)
    toast.error(globalLocaleMsg('common.networkErrorWarn'))
  }

  return {
    isDialogVisible,
    dialogType,
    collect,
    unCollect,
    remove,
    confirmDialog,
    downloadDocument,
    exportSimul,
    isSaving,
  }
}
