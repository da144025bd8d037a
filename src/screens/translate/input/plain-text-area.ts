import { cutText } from '../../foundation/cut-text'

type EditCommand = 'insertText' | 'delete' | 'undo' | 'redo'

/** Editing commands keep what they change in the field's undo history; setting its value would end it. */
function edit(area: HTMLTextAreaElement, command: EditCommand, text?: string) {
  // They go to the field that has the focus.
  area.focus()
  document.execCommand(command, false, text)
  // They leave the caret out of sight, too; taking the focus shows it.
  area.blur()
  area.focus()
}

/** A single line in straight double quotes comes without them: that is how many programs copy a cell. */
export function unquote(text: string) {
  const isQuoted = text.length >= 2 && text.startsWith('"') && text.endsWith('"')
  return isQuoted && !/[\r\n]/.test(text) ? text.slice(1, -1) : text
}

/** A last line break that nothing follows is not part of the text. */
export const withoutLastBreak = (text: string) => text.replace(/\n$/, '')

function resultOf({ selectionStart, selectionEnd, value }: HTMLTextAreaElement, inserted: string) {
  return value.slice(0, selectionStart) + inserted + value.slice(selectionEnd)
}

export const fits = (area: HTMLTextAreaElement, inserted: string, limit: number) =>
  withoutLastBreak(resultOf(area, inserted)).length <= limit

export interface InsertOptions {
  limit: number
  onOverflow: () => void
}

/** Puts a text in place of the selection. What no longer fits is cut from the end, with the caret there. */
export function insertText(
  area: HTMLTextAreaElement,
  inserted: string,
  { limit, onOverflow }: InsertOptions,
) {
  const text = inserted.replace(/\r\n?/g, '\n')
  if (fits(area, text, limit)) {
    edit(area, 'insertText', text)
    return
  }
  onOverflow()
  const { selectionStart, value } = area
  const kept = cutText(resultOf(area, text), limit)
  if (kept === value) return
  const from = Math.min(selectionStart, kept.length)
  area.setSelectionRange(from, value.length)
  const rest = kept.slice(from)
  if (rest) edit(area, 'insertText', rest)
  else edit(area, 'delete')
}

/** Shortens a text that grew past the limit in a way that could not be stopped. */
export function trimArea(area: HTMLTextAreaElement, limit: number) {
  const kept = cutText(area.value, limit)
  area.setSelectionRange(kept.length, area.value.length)
  edit(area, 'delete')
}

export function clearArea(area: HTMLTextAreaElement) {
  area.select()
  edit(area, 'delete')
}

/** Undoing a cut must not end at the text that was cut: it goes one step further. */
export function repeatHistoryStep(area: HTMLTextAreaElement, inputType: string) {
  if (inputType === 'historyUndo') edit(area, 'undo')
  if (inputType === 'historyRedo') edit(area, 'redo')
}
