import { defineAsyncComponent } from 'vue'
import AiAudioContent from './AiAudioContent.vue'
import AudioContentNew from './AudioContentNew.vue'
import DocContent from './DocContent.vue'
import type { RecordDetail } from './detail-model'
import MeetingContent from './MeetingContent.vue'
import OcrContent from './OcrContent.vue'
import OcrContentFyjDaub from './OcrContentFyjDaub.vue'
import OcrTextContent from './OcrTextContent.vue'
import SessionContent from './SessionContent.vue'
import TextContent from './TextContent.vue'

/** The reader of PDFs is large and comes with the first document. */
const DocContentPreview = defineAsyncComponent(() => import('./DocContentPreview.vue'))

function photoView({ thumbnail, type }: RecordDetail) {
  return thumbnail || !type || type === 'FULL' ? OcrContent : OcrTextContent
}

/** What shows a record's content; nothing for a kind that is not known. */
export function viewOf(record: RecordDetail) {
  switch (record.scene) {
    case 'text':
    case 'audio':
    case 'fyj_voice':
      return TextContent
    case 'ocr':
      return photoView(record)
    case 'fyj_ocr':
      return record.ocrType === 'DAUB' ? OcrContentFyjDaub : OcrContent
    case 'fyj_session':
    case 'fyj_tape':
    case 'fyj_lecture':
    case 'fyj_assist':
    case 'fyj_si_telecom':
      return SessionContent
    case 'fyj_meeting':
      return MeetingContent
    case 'simul':
      return AudioContentNew
    case 'ai-simul':
      return AiAudioContent
    case 'doc':
      return record.transStatus === 'success' ? DocContentPreview : DocContent
    default:
      return undefined
  }
}
