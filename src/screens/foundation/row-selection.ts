import { computed, shallowReactive } from 'vue'

/** The ticked rows of a list. Those that are not in it, such as a search has hidden, don't count. */
export function useRowSelection<Row>(rows: () => readonly Row[], idOf: (row: Row) => unknown) {
  const ticked = shallowReactive(new Set<unknown>())
  const isSelected = (row: Row) => ticked.has(idOf(row))

  /** In the order in which they were ticked. */
  const selectedRowList = computed(() => {
    const known = new Map(rows().map(row => [idOf(row), row]))
    return [...ticked].flatMap(id => known.get(id) ?? [])
  })
  const isAnySelect = computed(() => selectedRowList.value.length > 0)
  const isAllSelected = computed(
    () => isAnySelect.value && selectedRowList.value.length === rows().length,
  )
  const isIndeterminate = computed(() => isAnySelect.value && !isAllSelected.value)

  function toggleRowSelect(row: Row) {
    if (!ticked.delete(idOf(row))) ticked.add(idOf(row))
  }

  const cancelSelectAll = () => ticked.clear()

  function toggleAllSelect() {
    if (isAllSelected.value) return cancelSelectAll()
    for (const row of rows()) ticked.add(idOf(row))
  }

  return {
    isSelected,
    selectedRowList,
    isAnySelect,
    isAllSelected,
    isIndeterminate,
    toggleRowSelect,
    toggleAllSelect,
    cancelSelectAll,
  }
}
