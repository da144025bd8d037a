import { type Component, defineAsyncComponent } from 'vue'
import type { ListType, TranslationRecord } from './record-model'

/**
 * What the drawer with a record's details is given. It is made with the page and shows whatever
 * `item` is there while it is `visible`, also when it has just been made; it closes itself through
 * the store's `closeCardDrawer`.
 */
export interface RecordDrawerProps {
  visible: boolean
  listType: ListType
  item?: TranslationRecord
}

const modules = import.meta.glob<Component>('../detail/RecordDetailDrawer.vue', {
  import: 'default',
})

export const RecordDetailDrawer = defineAsyncComponent(async () => {
  const [load] = Object.values(modules)
  return load ? load() : { render: () => null }
})
