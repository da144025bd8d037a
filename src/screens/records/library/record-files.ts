/*
 * Saves a record's document, recording or bilingual text as a file. The menu actions pass through
 * whileSaving, which takes the record shown at that moment, runs the save under a key and shows
 * its failure. Documents are downloaded from their details; for interpretations a link is found
 * first, in the details or through an export request, and a missing link ends in a warning instead
 * of a file. The same keys tell the host whether its present record is being saved.
 */
import { computed } from 'vue'
import {
  exportFavorRecordText,
  exportSimulRecordText,
  type SimulExportRequest,
} from '../../foundation/api/records'
import {
  type DocumentFiles,
  downloadForm,
  type FormChoice,
  formatOf,
  formChoices,
} from '../../foundation/document-files'
import { showRequestFailure } from '../../foundation/failure'
import { downloadRemoteFileByBlob } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { useRunning } from '../../foundation/running'
import { toast } from '../../foundation/toast'
import type { MenuItem } from '../../foundation/widgets/PopoverMenu.vue'
import { useDataCenterStore } from './data-center-store'
import { fetchEntryDetail } from './entry-detail'
import { type RecordPlace, reportRecordEvent } from './record-events'
import { simulTitleOf } from './record-labels'
import type { TranslationRecord } from './record-model'

type DocumentDetail = DocumentFiles & Pick<TranslationRecord, 'fileType'>
type InterpretationDetail = Pick<TranslationRecord, 'title' | 'createTime'> & {
  sourceAudioUrl?: string
}

interface FilesHost {
  place: RecordPlace
  /** The record as it is shown now. */
  record: () => TranslationRecord
  /** The document's details, where the host has them already. */
  detail?: () => DocumentDetail | undefined
}

/** One for all hosts: cards come and go while the list is scrolled. */
const { run, isRunning } = useRunning()

/** Saves what there is of one record as a file, from its card and from its details alike. */
export function useRecordFiles({ place, record: shown, detail }: FilesHost) {
  const store = useDataCenterStore()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  /** Of a PDF the user chooses between two forms; other documents come in their own. */
  const downloadDocument = (choice?: FormChoice) =>
    whileSaving(async record => {
      const form = choice ?? record.fileType ?? ''
      const format = place === 'detail' ? form : formatOf(form)
      reportRecordEvent('click_document_download_web', record, { document_result_format: format })
      // Details that the host has already spare a request. The form below can then go by their
      // fileType, while the event above had to make do with the record's, as it is sent before
      // anything is fetched.
      const found = detail?.() ?? (await fetchEntryDetail<DocumentDetail>('web', 'doc', record))
      await downloadForm(found, choice ?? found.fileType ?? '')
    })

  function whileSaving(save: (record: TranslationRecord) => Promise<unknown>) {
    // Read once, so that the save and its key concern the same record even if the host moves on to
    // another meanwhile.
    const record = shown()
    // A rejected save is logged and shown here and goes no further, so the menu entries need not
    // handle it.
    const saveOrTell = () =>
      save(record).catch(error => {
        console.error(place === 'list' ? '[card]' : '[card-drawer]', error)
        showRequestFailure(error)
      })
    return run(saveOrTell, hostKey(record))
  }

  // Place and list are part of the key, so saving from a card does not mark the open details as
  // busy, nor a save in the history the same record among the bookmarks.
  const hostKey = (record: TranslationRecord) =>
    `${place}:${store.listType}:${store.identityOf(record)}`

  // Follows the record shown now: when the drawer moves on, this tells the state of the new record
  // while the former save continues.
  const isSaving = computed(() => isRunning(hostKey(shown())))

  /** Saves an interpretation's recording or its bilingual document. */
  const exportSimul = (choice: 'audio' | 'doc') =>
    whileSaving(record => {
      reportExport(choice, record)
      // The list, and the record in the drawer, may be others when the service has answered.
      const asked = { ...record }
      return choice === 'audio' ? saveAudio(asked) : saveText(asked)
    })

  function reportExport(choice: 'audio' | 'doc', record: TranslationRecord) {
    const isAi = record.scene === 'ai-simul'
    // Just the ids for ai-simul name the place: "doc" on a card gives
    // click_AVantra_downloadfile_weblist, while the other kind has one id for card and details.
    const id = isAi
      ? `click_AVantra_${choice === 'audio' ? 'downloadaudio' : 'downloadfile'}_web${place}`
      : `click_Aivantra_${choice === 'audio' ? 'downloadvideo' : 'downloadtext'}`
    reportRecordEvent(id, record)
  }

  async function saveAudio(record: TranslationRecord) {
    const { link, named } = await findAudio(record)
    if (!link) return showNothing()
    // Begun only once there is a link, and ended in the finally block, so that a failed download
    // ends it too.
    const end = store.startExportSimulAudio(record)
    try {
      await downloadRemoteFileByBlob(link, `${simulTitleOf(named)}.mp3`)
    } finally {
      end()
    }
  }

  // Finds the link along with the title and time that name the file. For ai-simul the service is
  // asked to export the audio; otherwise the details carry its address.
  async function findAudio(record: TranslationRecord) {
    if (record.scene === 'ai-simul') {
      return { link: await requestExport(record, 'export_source_audio_type'), named: record }
    }
    const found = await fetchEntryDetail<InterpretationDetail>(
      store.activePlatform,
      'simul',
      record,
    )
    const { title, createTime } = record
    // An empty title or time in the details gives way to the record's own, which `??` would not
    // do.
    const own = { title: found.title || title, createTime: found.createTime || createTime }
    // A card's file is named by the details just fetched, one saved from the drawer by the record
    // as it stood at the click.
    return { link: found.sourceAudioUrl, named: place === 'list' ? own : record }
  }

  async function saveText(record: TranslationRecord) {
    const isAi = record.scene === 'ai-simul'
    const type = isAi ? 'export_call_bilingual_text_type' : 'export_bilingual_text_type'
    const link = await requestExport(record, type)
    if (!link) return showNothing()
    await downloadRemoteFileByBlob(link, `${simulTitleOf(record)}.docx`)
  }

  /** Without an id, as without a link in the reply, there is nothing to save. */
  async function requestExport(record: TranslationRecord, type: SimulExportRequest['type']) {
    const { recordId, favorId, scene } = record
    const options = scene === 'ai-simul' ? { variant: 'ai-simul' } : undefined
    const isHistory = store.listType === 'history'
    // The history is exported by recordId and the bookmarks by favorId, so the list decides which
    // of the two must be there.
    if (isHistory ? !recordId : !favorId) return undefined
    const reply = isHistory
      ? await exportSimulRecordText({ recordId, type }, options)
      : await exportFavorRecordText({ favorId: favorId ?? '', type }, options)
    return dataOf(reply)?.downloadLink
  }

  const showNothing = () => toast.warning(globalLocaleMsg('common.emptyContent'))

  const text = (key: string) => globalLocaleMsg(`dataCenter.${key}`)
  // Computed, so that the labels are looked up when the menu is read and not once at setup.
  const exports = computed<MenuItem[]>(() => [
    { text: text('exportSimulAudio'), icon: 'yinpin', act: () => exportSimul('audio') },
    { text: text('exportSimulDoc'), icon: 'doc-2', act: () => exportSimul('doc') },
  ])

  return { downloadDocument, downloads: formChoices(downloadDocument), exports, isSaving }
}
