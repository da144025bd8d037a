import { onScopeDispose, ref } from 'vue'
import { tell, warning } from '../replies'
import type { TerminologyBaseDetail } from './detail-model'
import { validateSpecialTerm } from './device-rules'
import type { Column, TermRow, TermTexts } from './terms'

const SHORT_MARK = 1000
const RULE_MARK = 3000

/** The cells that show for a while that something is wrong with them. */
export function useCellErrors(model: TerminologyBaseDetail) {
  const marks = ref(new Map<string, ReturnType<typeof setTimeout>>())
  const keyOf = ({ key }: TermRow, column: Column) => `${key}-${column}`

  function clearMark(row: TermRow, column: Column) {
    clearTimeout(marks.value.get(keyOf(row, column)))
    marks.value.delete(keyOf(row, column))
  }

  function mark(row: TermRow, column: Column, time = SHORT_MARK) {
    clearMark(row, column)
    marks.value.set(
      keyOf(row, column),
      setTimeout(() => clearMark(row, column), time),
    )
  }

  const isMarked = (row: TermRow, column: Column) => marks.value.has(keyOf(row, column))

  /** Takes back a text that could not be stored, unless the user has typed on. */
  function restore(row: TermRow, column: Column, refused = row[column]) {
    if (row[column] !== refused) return
    row[column] = model.cacheContentList.get(row.contentId)?.[column] ?? ''
    mark(row, column)
  }

  /** The key of the message about the rule of translator devices that a text breaks, where they count. */
  const brokenRule = (texts: TermTexts, column: Column) =>
    model.baseDetail.value.transDeviceSpecial
      ? validateSpecialTerm(texts[column], column)
      : undefined

  /** Whether a text keeps the rules; if it doesn't, the user is told. */
  function validateCell(row: TermRow, column: Column) {
    const message = brokenRule(row, column)
    if (!message) {
      clearMark(row, column)
      return true
    }
    mark(row, column, RULE_MARK)
    tell(warning(message))
    return false
  }

  onScopeDispose(() => marks.value.forEach(clearTimeout))
  return { mark, isMarked, restore, brokenRule, validateCell }
}

export type CellErrors = ReturnType<typeof useCellErrors>
