import type { DocumentFiles } from '../../foundation/document-files'
import { isAiSimulRecord, type TranslationRecord } from '../library/record-model'

export interface TransResultParagraph {
  /** Milliseconds from the start of the recording. */
  bg?: number
  srcText?: string
  targetText?: string
  /** With the earbuds: 1 for the user, 0 for the other party. */
  seq?: number | string
}

export interface TransResult {
  res?: { srcLang: string; targetLang: string; ps?: TransResultParagraph[] }[]
}

export interface Caption extends TransResultParagraph {
  srcLang: string
  targetLang: string
}

/** A sentence that was recognised in a photo, with its own bookmark. */
export interface OcrTextItem {
  seq: number
  srcText?: string
  targetText?: string
  srcLang?: string
  targetLang?: string
  favor?: boolean
  favorId?: string
}

export interface SessionContentItem {
  srcText?: string
  targetText?: string
  srcLang: string
  targetLang: string
  srcLangCN?: string
  targetLangCN?: string
}

export interface MeetingUserItem {
  id: string
  userName: string
}

export interface MeetingTextItem {
  meetingUserId: string
  srcLang: string
  /** Names a speaker who is not among the attendees. */
  attendeeI?: string
  textList?: { langCode: string; text: string }[]
}

export interface DocTransRecordDetail {
  srcConvertStatus?: string
  targetConvertStatus?: string
  srcPreviewUrl?: string
  targetPreviewUrl?: string
}

/** A record in full. Each scene fills its own fields. */
export interface RecordDetail extends TranslationRecord, DocumentFiles, DocTransRecordDetail {
  srcLangCN?: string
  targetLangCN?: string
  preRecordId?: string
  nextRecordId?: string
  preFavorId?: string
  nextFavorId?: string
  /** "PROCESSING" while an interpretation is being put together; of a document, how its translation stands. */
  status?: string
  sourceAudioUrl?: string
  transResult?: TransResult
  ocrText?: OcrTextItem[]
  content?: SessionContentItem[]
  meetingLangCodeList?: { langCode: string }[]
  meetingUserInfo?: MeetingUserItem[]
  meetingText?: MeetingTextItem[]
  /** Stands for the details until they have arrived. */
  isPlaceholder?: boolean
}

export const captionsOf = ({ transResult }: RecordDetail): Caption[] =>
  (transResult?.res ?? []).flatMap(({ ps, srcLang, targetLang }) =>
    (ps ?? []).map(paragraph => ({ ...paragraph, srcLang, targetLang })),
  )

export const hasRecognisedText = (record: RecordDetail) =>
  captionsOf(record).some(({ srcText, targetText }) => srcText?.trim() || targetText?.trim())

/** The summary that has been made of an interpretation; empty when there is none. */
export function summaryIdOf({ summaryId, aiSummaryId }: RecordDetail) {
  const id = summaryId ?? aiSummaryId
  return typeof id === 'string' ? id : ''
}

/** What is known of a record from the list, so that its view can appear at once. */
export function placeholderOf(item: TranslationRecord & DocTransRecordDetail): RecordDetail {
  const { scene, recordId, favorId = '', type = '', ocrType = '', fileType = '' } = item
  const { title = '', transStatus = '', srcConvertStatus = '', targetConvertStatus = '' } = item
  const { srcPreviewUrl = '', targetPreviewUrl = '' } = item
  return {
    isPlaceholder: true,
    srcLang: '',
    targetLang: '',
    scene,
    type,
    ocrType,
    fileType,
    title,
    transStatus,
    recordId,
    favorId,
    srcConvertStatus,
    targetConvertStatus,
    srcPreviewUrl,
    targetPreviewUrl,
  }
}

export function withOwnScene(record: RecordDetail): RecordDetail {
  return isAiSimulRecord(record) ? { ...record, scene: 'ai-simul' } : record
}
