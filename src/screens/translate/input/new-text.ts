import type { Ref } from 'vue'
import { useTextTranRecordStore } from '../services/text-record-store'

/** For an edit that begins: replacing the whole text makes a new translation, any other goes on with the current one. */
export function useNewTextCheck(area: Readonly<Ref<HTMLTextAreaElement | null>>) {
  const records = useTextTranRecordStore()

  return () => {
    const { selectionStart, selectionEnd, value } = area.value ?? {}
    if (value && selectionStart === 0 && selectionEnd === value.length) records.startNewRecord()
  }
}
