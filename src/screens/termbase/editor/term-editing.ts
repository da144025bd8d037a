import { holdOwner } from '../../foundation/belongings'
import { RefusalError } from '../../foundation/request'
import { tell, warning } from '../replies'
import { useAddRow } from './add-row'
import { useCellErrors } from './cell-errors'
import type { TerminologyBaseDetail } from './detail-model'
import { type Column, isNew, type TermRow } from './terms'
import { inTurn } from './turns'

/** The editor, as the editing of its terms needs it. */
export interface TermEditor {
  model: TerminologyBaseDetail
  /** Scrolls a cell into view and lets the user type in it. */
  focusCell: (row: TermRow, column: Column) => void
  /** Asks whether a new term may take the place of the stored one with the same source. */
  openReplaceDialog: () => Promise<boolean>
}

/** What happens when the user presses Enter in a cell, or leaves it. */
export function useTermEditing(editor: TermEditor) {
  const { model, focusCell } = editor
  const errors = useCellErrors(model)
  const { markError, validateCell, reportFailure } = errors
  const addRow = useAddRow(editor, errors)
  const isSameOwner = holdOwner()
  /** The cell in which something has been typed that isn't on its way yet. */
  let typed: { row: TermRow; column: Column } | undefined

  function handleInput(row: TermRow, column: Column) {
    typed = { row, column }
    row.isFailed = false
  }

  function handleEnter(event: KeyboardEvent, row: TermRow, column: Column) {
    // An input method takes the key for itself.
    if (model.isBaseReadOnly.value || event.isComposing) return
    // The service answers later: whoever types quickly is in the next cell by then.
    if (submit(row, column)) focusNextCell(row, isNew(row) ? 'targetText' : column)
    // An emptied row may have gone, and the cursor with it.
    else if (!model.list.value.includes(row)) addRow.showAddRow()
  }

  /** `isInRow`: the user goes on with the other text of the term. */
  function handleBlur(row: TermRow, column: Column, isInRow = false) {
    // The cells go, too, when another user has followed.
    if (model.isBaseReadOnly.value || !isSameOwner()) return
    if (!isNew(row) || !(isInRow || row.isFailed)) submit(row, column)
  }

  /** Leaves the cell for the user, who is taken elsewhere. */
  function saveTyped() {
    if (typed) handleBlur(typed.row, typed.column)
  }

  /** False when the user has to go on with the cell. */
  function submit(row: TermRow, column: Column) {
    const isSubmitted = isNew(row) ? addRow.submitAddRow(row) : saveCell(row, column)
    typed = undefined
    return isSubmitted
  }

  /** Sends a changed text of a stored term. */
  function saveCell(row: TermRow, column: Column) {
    const text = row[column]
    const glossary = model.openGlossary()
    if (text === '') {
      markError(row, column)
      tell(warning('emptyWarning'))
    } else if (!validateCell(row, column)) {
      return false
    }
    const former = () => model.cacheContentList.get(row.contentId)

    async function change() {
      const saved = former()
      // What has been typed since is saved when its cell is left.
      if (!saved || row[column] !== text) return
      if (text === '') {
        row[column] = saved[column]
      } else if (text !== saved[column] || row.unanswered) {
        await model.updateTerminologyContent(glossary, row.contentId, { ...saved, [column]: text })
        row.unanswered = undefined
      }
    }

    async function fail(error: unknown) {
      const saved = former()
      if (!saved) return
      if (!(error instanceof RefusalError)) row.unanswered = { ...saved, [column]: text }
      // Nothing is lost where another text has taken its place.
      if (row[column] !== text) return
      row[column] = saved[column]
      markError(row, column)
      if (text) await reportFailure(error, glossary, row, text)
    }

    if (typed) inTurn(glossary, row, change, fail)
    return text !== ''
  }

  /** Moves on to the next cell, and after the last one to a new term. */
  function focusNextCell(row: TermRow, column: Column) {
    const isLastColumn = column === 'targetText' || model.isRecognitionMode.value
    const rows = model.list.value
    const nextRow = isLastColumn ? rows[rows.indexOf(row) + 1] : row
    if (nextRow) return focusCell(nextRow, isLastColumn ? 'srcText' : 'targetText')
    if (model.hasRoom.value) return addRow.showAddRow()
    if (isNew(row)) tell(model.fullWarning())
    // Whoever types on without looking must not lengthen the last term.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }

  return { ...addRow, handleInput, handleEnter, handleBlur, saveTyped, isMarked: errors.isMarked }
}

export type TermEditing = ReturnType<typeof useTermEditing>
