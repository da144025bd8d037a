/*
 * Makes two menus for one record, whose entries call the given actions with a fixed choice each;
 * the saving itself is left to those actions.
 */
import { computed } from 'vue'
import { useI18nMessage } from '../../foundation/locales'
import type { MenuItem } from '../../foundation/widgets/PopoverMenu.vue'
import type { useRecordActions } from './record-actions'

type Actions = Pick<ReturnType<typeof useRecordActions>, 'downloadDocument' | 'exportSimul'>

/** The files that a translated PDF and an interpretation are offered as. */
export function useFileItems({ downloadDocument, exportSimul }: Actions) {
  const { localeMsg } = useI18nMessage()
  const text = (key: string) => localeMsg(`dataCenter.${key}`)

  const downloads: MenuItem[] = [
    { text: 'PDF', icon: 'doc', act: () => downloadDocument('pdf') },
    { text: 'Word', icon: 'doc-2', act: () => downloadDocument('word') },
  ]
  // Computed, so the labels are looked up when the menu is read; "PDF" and "Word" need no lookup,
  // so a plain array does above.
  const exports = computed<MenuItem[]>(() => [
    { text: text('exportSimulAudio'), icon: 'yinpin', act: () => exportSimul('audio') },
    { text: text('exportSimulDoc'), icon: 'doc-2', act: () => exportSimul('doc') },
  ])
  return { downloads, exports }
}
