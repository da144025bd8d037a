import { RefusalError } from '../../foundation/request'
import { LoadStatus } from '../load-status'
import { tell, warning } from '../replies'
import { useBringingBack } from './bringing-back'
import { useCellErrors } from './cell-errors'
import { useKeptRows } from './kept-rows'
import { type TermEditor, useNewTerms } from './new-terms'
import { type Column, type Glossary, isNew, type TermRow } from './terms'

/** What happens when the user presses Enter in a cell, or leaves it. */
export function useTermEditing(editor: TermEditor) {
  const { model, focusCell, isFocused } = editor
  /** What of each cell is on its way to the service. */
  const sending = new Map<string, string>()
  const errors = useCellErrors(model)
  const { restore, validateCell } = errors
  const kept = useKeptRows(model)
  const newTerms = useNewTerms(editor, errors, kept)
  const bringBack = useBringingBack({
    model,
    errors,
    kept,
    submit: newTerms.submit,
    save: saveCell,
  })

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
    if (model.isBaseReadOnly.value) return
    // Leaving a cell stores what has been typed since its term was sent.
    if (newTerms.submissionOf(row)?.sent) return void focusNextCell(row, column)
    if (isNew(row)) {
      // The term goes on by itself: whoever types quickly is in the next row before it is stored.
      if (!newTerms.submit(row, column)) return focusCell(row, column)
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
      newTerms.hideBlank()
      focusCell(row, column)
    })
  }

  async function handleBlur(row: TermRow, column: Column, isComingBack = false) {
    if (model.isBaseReadOnly.value) return
    // A new term is half written then, but what changes a stored one is better kept.
    if (isComingBack && (isNew(row) || row[column] === '')) return
    const glossary = model.openGlossary()
    // The row may be sent again while this waits.
    let submission = newTerms.submissionOf(row)
    while (submission?.sent) {
      if (row[column] === submission.sent[column]) return
      // Nothing else is waited for: the page may be gone with the next moment.
      kept.keep(glossary, row, 'sent')
      await submission.end
      submission = newTerms.submissionOf(row)
    }
    if (isNew(row)) return void newTerms.submit(row, column)
    if (!isUnchanged(row, column) && checkCell(row, column)) void saveCell(glossary, row, column)
  }

  /** Settles when the service has whatever has been typed so far; false if it didn't answer. */
  async function whenSaved() {
    const sent = model.whenSent()
    const answers = [await newTerms.whenEnded(), await sent, await model.whenSent()]
    return !answers.includes(false)
  }

  /** The same for all that is kept, also what had no answer before. */
  function saveKept() {
    if (model.listLoadingStatus.value === LoadStatus.failed) {
      return kept.of(model.openGlossary()).length === 0
    }
    bringBack(true)
    return whenSaved()
  }

  /** Moves on to the next cell, and after the last one to a new term. */
  function focusNextCell(row: TermRow, column: Column) {
    const isLastColumn = column === 'targetText' || model.isRecognitionMode.value
    const rows = model.list.value
    const nextRow = isLastColumn ? rows[rows.indexOf(row) + 1] : row
    if (!nextRow) {
      newTerms.show()
      const added = model.addRow.value
      return added && ({ row: added, column: 'srcText', text: '' } as const)
    }
    const nextColumn = isLastColumn ? 'srcText' : 'targetText'
    focusCell(nextRow, nextColumn)
    return { row: nextRow, column: nextColumn, text: nextRow[nextColumn] } as const
  }

  /** Whether a text came back that the service may not get as it is. */
  const isRefused = (row: TermRow, column: Column) =>
    kept.broughtBack.has(row.key) && errors.brokenRule(row, column) !== undefined

  const isMarked = (row: TermRow, column: Column) =>
    errors.isMarked(row, column) || newTerms.isLeftBehind(row) || isRefused(row, column)

  return { handleInput, handleEnter, handleBlur, whenSaved, saveKept, isMarked, newTerms, kept }
}
