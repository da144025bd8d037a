import { computed, shallowReactive } from 'vue'

/** The ticked rows of a list. Those that are not in it, such as a search has hidden, don't count. */
export function useRowSelection<Row, Id>(rows: () => readonly Row[], idOf: (row: Row) => Id) {
  const ticked = shallowReactive(new Set<Id>())

  /** In the order in which they were ticked. */
  const selectedIds = computed(() => {
    const known = new Set(rows().map(idOf))
    return new Set([...ticked].filter(id => known.has(id)))
  })
  const isAnySelect = computed(() => selectedIds.value.size > 0)
  const isAllSelected = computed(
    () => isAnySelect.value && selectedIds.value.size === rows().length,
  )
  const isIndeterminate = computed(() => isAnySelect.value && !isAllSelected.value)

  const isSelected = (row: Row) => ticked.has(idOf(row))
  const addSelect = (row: Row) => ticked.add(idOf(row))
  const removeSelect = (row: Row) => ticked.delete(idOf(row))
  const selectAll = () => rows().forEach(addSelect)
  const cancelSelectAll = () => ticked.clear()

  return {
    selectedIds,
    isAnySelect,
    isAllSelected,
    isIndeterminate,
    isSelected,
    addSelect,
    removeSelect,
    selectAll,
    cancelSelectAll,
    toggleRowSelect: (row: Row) => (isSelected(row) ? removeSelect(row) : addSelect(row)),
    toggleAllSelect: () => (isAllSelected.value ? cancelSelectAll() : selectAll()),
  }
}
