import { RefusalError } from '../../foundation/request'
import { tell, warning } from '../replies'
import { useAddRow } from './add-row'
import type { TerminologyBaseDetail } from './detail-model'
import { validateSpecialTerm } from './device-rules'
import { useErrorMarks } from './error-marks'
import { useKeptRows } from './kept-rows'
import { type Column, type Glossary, isNew, type TermRow } from './terms'

const SHORT_MARK = 1000
const RULE_MARK = 3000

export interface TermEditingOptions {
  model: TerminologyBaseDetail
  /** Scrolls a cell into view and lets the user type in it. */
  focusCell: (row: TermRow, column: Column) => void
  isFocused: (row: TermRow, column: Column) => boolean
  /** Asks whether a new term may take the place of the one with the same source. Nobody may answer. */
  askReplacement: () => Promise<boolean | undefined>
}

/** What happens when the user presses Enter in a cell, or leaves it. */
export function useTermEditing(options: TermEditingOptions) {
  const { model, focusCell, isFocused } = options
  const { mark, clearMark, isMarked } = useErrorMarks()
  /** What of each cell is on its way to the service. */
  const sending = new Map<string, string>()

  /** Takes back a text that could not be stored, unless the user has typed on. */
  function restore(row: TermRow, column: Column, refused = row[column]) {
    if (row[column] !== refused) return
    row[column] = model.cacheContentList.get(row.contentId)?.[column] ?? ''
    mark(row, column, SHORT_MARK)
  }

  /** Whether a text keeps the rules of translator devices, where it has to. */
  function validateCell(row: TermRow, column: Column) {
    const { transDeviceSpecial } = model.baseDetail.value
    const message = transDeviceSpecial && validateSpecialTerm(row[column], column)
    if (!message) {
      clearMark(row, column)
      return true
    }
    mark(row, column, RULE_MARK)
    tell(warning(message))
    return false
  }

  const kept = useKeptRows(model, {
    submit: (row, column) => addRow.submit(row, column),
    save: saveCell,
  })
  const addRow = useAddRow({ ...options, restore, mark, validateCell, ...kept })

  function handleInput(row: TermRow, column: Column) {
    const glossary = model.openGlossary()
    if (isNew(row)) kept.keep(glossary, row, 'typed')
    else kept.keepChange(glossary, row, column)
  }

  const cellOf = (row: TermRow, column: Column) => `${row.key}-${column}`
  const isUnchanged = (row: TermRow, column: Column) =>
    !sending.has(cellOf(row, column)) &&
    row[column] === model.cacheContentList.get(row.contentId)?.[column]

  /** False for a text that is not even sent. */
  function checkCell(row: TermRow, column: Column) {
    if (row[column] !== '') return validateCell(row, column)
    restore(row, column)
    tell(warning('emptyWarning'))
    return false
  }

  async function saveCell(
    glossary: Glossary,
    row: TermRow,
    column: Column,
    onRefused?: () => void,
  ) {
    const cell = cellOf(row, column)
    const text = row[column]
    // Enter moves the focus, and leaving the cell would save it once more.
    if (sending.get(cell) === text) return
    sending.set(cell, text)
    kept.keepChange(glossary, row, column, text)
    try {
      const change = { [column]: text }
      await model.updateTerminologyContent(glossary, row.contentId, change, row)
      if (model.isSameAccount()) kept.endChange(row, column, text)
    } catch (error) {
      restore(row, column, text)
      if (error instanceof RefusalError) kept.endChange(row, column, text)
      onRefused?.()
    } finally {
      if (sending.get(cell) === text) sending.delete(cell)
    }
  }

  async function handleEnter(event: KeyboardEvent, row: TermRow, column: Column) {
    if (model.isBaseReadOnly.value || event.isComposing) return
    // Leaving a cell stores what has been typed since its term was sent.
    if (addRow.submissionOf(row)?.sent) return void focusNextCell(row, column)
    if (isNew(row)) {
      // The term goes on by itself: whoever types quickly is in the next row before it is stored.
      if (!addRow.submit(row, column)) return focusCell(row, column)
      if (model.hasRoom.value || model.addRow.value !== row) {
        return void focusNextCell(row, 'targetText')
      }
      // Whoever types on without looking must not lengthen the last term.
      tell(model.fullWarning())
      return (event.target as HTMLElement).blur()
    }
    const glossary = model.openGlossary()
    if (isUnchanged(row, column)) return void focusNextCell(row, column)
    if (!checkCell(row, column)) return focusCell(row, column)
    // Whoever types quickly is in the next cell before the service has answered.
    const next = focusNextCell(row, column)
    void saveCell(glossary, row, column, () => {
      // Whoever types elsewhere by now must not find himself in this cell.
      if (!next || !isFocused(next.row, next.column) || next.row[next.column] !== next.text) return
      addRow.hideBlank()
      focusCell(row, column)
    })
  }

  async function handleBlur(row: TermRow, column: Column, isComingBack = false) {
    if (model.isBaseReadOnly.value) return
    // A new term is half written then, but what changes a stored one is better kept.
    if (isComingBack && (isNew(row) || row[column] === '')) return
    const glossary = model.openGlossary()
    // The row may be sent again while this waits.
    let submission = addRow.submissionOf(row)
    while (submission?.sent) {
      if (row[column] === submission.sent[column]) return
      // Nothing else is waited for: the page may be gone with the next moment.
      await submission.end
      submission = addRow.submissionOf(row)
    }
    if (isNew(row)) return void addRow.submit(row, column)
    if (!isUnchanged(row, column) && checkCell(row, column)) void saveCell(glossary, row, column)
  }

  /** Settles when the service has whatever has been typed so far. */
  async function whenSaved() {
    await addRow.whenEnded()
    await model.whenSent()
  }

  /** Moves on to the next cell, and after the last one to a new term. */
  function focusNextCell(row: TermRow, column: Column) {
    const isLastColumn = column === 'targetText' || model.isRecognitionMode.value
    const rows = model.list.value
    const nextRow = isLastColumn ? rows[rows.indexOf(row) + 1] : row
    if (!nextRow) {
      addRow.show()
      const added = model.addRow.value
      return added && ({ row: added, column: 'srcText', text: '' } as const)
    }
    const nextColumn = isLastColumn ? 'srcText' : 'targetText'
    focusCell(nextRow, nextColumn)
    return { row: nextRow, column: nextColumn, text: nextRow[nextColumn] } as const
  }

  const isCellMarked = (row: TermRow, column: Column) =>
    isMarked(row, column) || addRow.isLeftBehind(row) || kept.isRefused(row, column)

  return { handleInput, handleEnter, handleBlur, whenSaved, isMarked: isCellMarked, addRow, kept }
}
