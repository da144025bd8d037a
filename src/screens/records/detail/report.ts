import { useDataCenterStore } from '../library/data-center-store'
import { reportLibraryEvent, reportRecordEvent } from '../library/record-events'
import type { RecordDetail } from './detail-model'

/** What the events call the records whose single texts are copied or spoken. */
const kinds: Partial<Record<string, Partial<Record<string, string>>>> = {
  web: { text: 'text' },
  app: { text: 'text', audio: 'speech', ocr: 'photo' },
}

export function reportText(
  action: 'copy' | 'broadcast',
  side: 'source' | 'target',
  { scene, srcLang, targetLang }: RecordDetail,
) {
  const { activePlatform } = useDataCenterStore()
  const kind = kinds[activePlatform]?.[scene]
  if (!kind) return
  if (side === 'source') {
    reportLibraryEvent(`click_${kind}_${action}ori_${activePlatform}detail`, {
      original_language: srcLang,
    })
  } else {
    reportLibraryEvent(`click_${kind}_${action}res_${activePlatform}detail`, {
      result_language: targetLang,
    })
  }
}

const copyEvents: Partial<Record<string, Partial<Record<string, string>>>> = {
  web: {
    text: 'click_text_copyall_webdetail',
    simul: 'click_Aivantra_copy_webdetail',
    'ai-simul': 'click_AVantra_copy_webdetail',
  },
  app: {
    text: 'click_text_copyall_appdetail',
    audio: 'click_speech_copyall_appdetail',
    simul: 'click_si_copyall_appdetail',
    ocr: 'click_photo_copyall_appdetail',
  },
}

export function reportCopyAll(record: RecordDetail) {
  const id = copyEvents[useDataCenterStore().activePlatform]?.[record.scene]
  if (id) reportRecordEvent(id, record)
}
