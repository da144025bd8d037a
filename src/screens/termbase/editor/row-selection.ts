/*
 * Keeps the ids of the ticked rows in a set and works out from it and the list whether some, all
 * or only part of the rows are ticked.
 */
import { computed, type Ref, ref } from 'vue'
import type { Identifier } from '../../foundation/api/termbases'
import type { TermRow } from './terms'

/** The ticked rows of a list. */
export function useRowSelection(list: Ref<TermRow[]>) {
  const selectedRowList = ref(new Set<Identifier>())
  const isSelected = ({ contentId }: TermRow) => selectedRowList.value.has(contentId)

  const isAnySelect = computed(() => selectedRowList.value.size > 0 && list.value.some(isSelected))
  // every() is true of an empty list, so without the size check an empty list without ticks would
  // count as fully ticked.
  const isAllSelected = computed(
    () => selectedRowList.value.size > 0 && list.value.every(isSelected),
  )
  const isIndeterminate = computed(() => isAnySelect.value && !isAllSelected.value)

  function toggleRowSelect({ contentId }: TermRow) {
    // delete() answers whether the id was ticked; only one that wasn't gets added.
    if (!selectedRowList.value.delete(contentId)) selectedRowList.value.add(contentId)
  }

  const cancelSelectAll = () => selectedRowList.value.clear()

  function toggleAllSelect() {
    const all = isAllSelected.value ? [] : list.value.map(({ contentId }) => contentId)
    selectedRowList.value = new Set(all)
  }

  function keepShown() {
    if (selectedRowList.value.size === 0) return
    const shown = list.value.filter(isSelected)
    selectedRowList.value = new Set(shown.map(({ contentId }) => contentId))
  }

  function rename(contentId: Identifier, to: Identifier) {
    // The tick moves along when a row gets another id; a row without one stays unticked.
    if (selectedRowList.value.delete(contentId)) selectedRowList.value.add(to)
  }

  return {
    selectedRowList,
    isSelected,
    isAnySelect,
    isAllSelected,
    isIndeterminate,
    toggleRowSelect,
    toggleAllSelect,
    cancelSelectAll,
    keepShown,
    rename,
  }
}
