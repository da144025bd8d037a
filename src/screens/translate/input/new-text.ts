import type { Ref } from 'vue'
import { useTextContentStore } from '../services/text-content-store'
import { useTextTranRecordStore } from '../services/text-record-store'

/** For an edit that begins: replacing the whole text makes a new translation, any other goes on with the current one. */
export function useNewTextCheck(area: Readonly<Ref<HTMLTextAreaElement | null>>) {
  const content = useTextContentStore()
  const records = useTextTranRecordStore()

  return () => {
    const { selectionStart, selectionEnd, value } = area.value ?? {}
    const isWhole = value && selectionStart === 0 && selectionEnd === value.length
    if (isWhole && value === content.srcText) records.startNewRecord()
  }
}
