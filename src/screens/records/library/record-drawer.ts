import { defineAsyncComponent } from 'vue'
import type { ListType, TranslationRecord } from './record-model'

/**
 * What the drawer with a record's details is given. It shows whatever `item` is there while it is
 * `visible`, also when it has just been made, and closes itself through the store's
 * `closeCardDrawer`.
 */
export interface RecordDrawerProps {
  visible: boolean
  listType: ListType
  item?: TranslationRecord
}

/** Loaded after the page, which shows its list without it. */
export const RecordDetailDrawer = defineAsyncComponent(
  () => import('../detail/RecordDetailDrawer.vue'),
)
