import { type DocTransSubmitRequest, docTransSubmit } from '../../foundation/api/documents'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { reporter } from '../../foundation/reporter'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useDocTransRecordStore } from './doc-record-store'
import { useDocUploadStore } from './doc-upload-store'

type SubmissionOptions = Pick<DocTransSubmitRequest, 'modelType' | 'domain' | 'hotwordBaseId'>

/** Has the selected documents translated; true once at least one has left the list for the records. */
export async function submitDocuments(options: SubmissionOptions) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const uploads = useDocUploadStore()
  const { srcLang, targetLang, isTranslateImg } = uploads
  if (!srcLang || !targetLang) {
    toast.warning(globalLocaleMsg('docTranslate.selectLangFirst'))
    return false
  }
  const sent = new Map(
    uploads.checkedFiles.flatMap(file => {
      const recordId = uploads.fileStatus[file.uid]?.recordId
      return recordId ? [[recordId, file]] : []
    }),
  )
  // Deselected or deleted since the click.
  if (sent.size === 0) return false

  const recordIds = [...sent.keys()]
  const { modelType, domain, hotwordBaseId } = options
  reporter('C002')('click_document_translate', {
    original_language: srcLang,
    result_language: targetLang,
    document_translate_amount: `${recordIds.length}`,
    translate_type: domain ? `${modelType}_${domain}` : modelType,
    term_id: hotwordBaseId ?? '',
  })

  try {
    const reply = await docTransSubmit({
      recordIds,
      srcLang,
      targetLang,
      img: isTranslateImg,
      pdfCompare: false,
      ...options,
    })
    for (const { recordId, failedReason } of dataOf(reply) ?? []) {
      sent.delete(recordId)
      showFailure(failedReason)
    }
  } catch (error) {
    showFailure(error)
    sent.clear()
  }
  // Also after a failure: the service may have taken them all the same.
  void useDocTransRecordStore().reload()

  // Also those that were deselected or deleted while they were on their way.
  for (const file of sent.values()) uploads.removeUploadFile(file)
  return sent.size > 0
}
