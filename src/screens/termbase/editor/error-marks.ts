/*
 * Gives each marked cell a timer in a reactive map, and the cell counts as marked for just as long
 * as its entry is there.
 */
import { onScopeDispose, ref } from 'vue'
import type { Column, TermRow } from './terms'

/** The cells that show for a while that something is wrong with them. */
export function useErrorMarks() {
  const marks = ref(new Map<string, ReturnType<typeof setTimeout>>())
  const keyOf = ({ key }: TermRow, column: Column) => `${key}-${column}`

  function clearMark(row: TermRow, column: Column) {
    clearTimeout(marks.value.get(keyOf(row, column)))
    marks.value.delete(keyOf(row, column))
  }

  function mark(row: TermRow, column: Column, time: number) {
    // The timer of an earlier mark would otherwise run on and take the new mark away too early.
    clearMark(row, column)
    marks.value.set(
      keyOf(row, column),
      setTimeout(() => clearMark(row, column), time),
    )
  }

  const isMarked = (row: TermRow, column: Column) => marks.value.has(keyOf(row, column))

  onScopeDispose(() => marks.value.forEach(clearTimeout))
  return { mark, clearMark, isMarked }
}
