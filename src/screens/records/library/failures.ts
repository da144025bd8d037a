import { RECORD_GONE } from '../../foundation/api/records'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'

/** Says why the service refused to change a record. */
export function showRefusal(code: string) {
  const key = code === RECORD_GONE ? 'dataCenter.dataNotfount' : 'common.networkErrorWarn'
  toast.error(useI18nMessageGlobal().globalLocaleMsg(key))
}
