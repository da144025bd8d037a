import { RECORD_GONE } from '../../foundation/api/records'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { TransferError } from '../../foundation/request'
import { toast } from '../../foundation/toast'

/** The error's own text, unless it only tells in technical terms that the network has failed. */
export function showError(error: unknown) {
  const text = error instanceof Error && !(error instanceof TransferError) && error.message
  toast.error(text || useI18nMessageGlobal().globalLocaleMsg('common.networkErrorWarn'))
}

/** Says why the service refused to change a record. */
export function showRefusal(code: string) {
  const key = code === RECORD_GONE ? 'dataCenter.dataNotfount' : 'common.networkErrorWarn'
  toast.error(useI18nMessageGlobal().globalLocaleMsg(key))
}
