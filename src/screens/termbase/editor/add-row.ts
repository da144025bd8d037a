import { onScopeDispose } from 'vue'
import { exportHotwordBase, type Glossary } from '../../foundation/api/termbases'
import { dataOf, RefusalError } from '../../foundation/request'
import { tell, warning } from '../replies'
import { whenSaved } from '../saving'
import { type CellErrors, repeatWarning } from './cell-errors'
import type { TermEditor } from './term-editing'
import { BLANK, COLUMNS, type Column, createAddRow, isNew, type TermRow, textsOf } from './terms'
import {
  createTerminologyTranslationClient,
  TerminologyTranslationError,
} from './translation-client'
import { inTurn } from './turns'

/**
 * The rows at the end of the table in which new terms are typed. Each is translated and stored in its
 * turn, while the user types the next one.
 */
export function useAddRow(
  { model, focusCell, openReplaceDialog }: TermEditor,
  { markError, brokenRule, validateCell, showUnstored, reportFailure }: CellErrors,
) {
  const client = createTerminologyTranslationClient()

  /** Opens a row for the next term, or points at the one that is still empty. */
  function showAddRow() {
    const last = model.list.value.at(-1)
    if (!last || !isNew(last) || last.saving || last.isFailed) {
      model.list.value.push(createAddRow())
      return focusCell(model.list.value.at(-1)!, 'srcText')
    }
    markEmpty(last)
    focusCell(last, 'srcText')
  }

  function markEmpty(row: TermRow) {
    for (const column of COLUMNS) markError(row, column)
    tell(warning('emptyWarning'))
  }

  /** Sends a new term on its way; false when nothing has been typed. */
  function submitAddRow(row: TermRow) {
    // A row that is taken away loses the focus, too.
    if (row.saving || !isShown(row)) return true
    const filled = COLUMNS.filter(column => row[column].trim() !== '')
    const [column] = filled
    if (!column) {
      clearAddRow(row)
      if (isShown(row)) markEmpty(row)
      return false
    }
    if (model.isFull.value) tell(model.fullWarning())
    row.isFailed = model.isFull.value || !filled.every(column => validateCell(row, column))
    // It waits in its row: whoever types on must not lengthen it.
    if (row.isFailed) return true

    const glossary = model.openGlossary()
    const typed = textsOf(row)
    const name = filled.map(column => typed[column]).join(' – ')

    const change = async () => {
      if (filled.length === 1 && glossary.glossaryType !== 'IAT') {
        const missing = column === 'srcText' ? 'targetText' : 'srcText'
        row[missing] = await translate(typed[column].trim(), column)
        const rule = brokenRule(row, missing)
        if (rule) {
          // The user can put the translation right.
          row.isFailed = true
          return showUnstored(rule, row, name)
        }
      }
      await store(glossary, row, name)
      row.unanswered = undefined
    }

    const fail = async (error: unknown) => {
      if (error instanceof RefusalError) row.unanswered = undefined
      // Whoever corrects a term gets another translation.
      Object.assign(row, model.cacheContentList.get(row.contentId) ?? typed)
      row.isFailed = isNew(row)
      await reportFailure(error, glossary, row, name)
    }

    inTurn(glossary, row, change, fail)
    return true
  }

  async function translate(text: string, column: Column) {
    const { source, target } = model.baseDetail.value
    const languages = column === 'srcText' ? { source, target } : { source: target, target: source }
    const translation = await client.translate({ text, ...languages })
    if (translation.trim() === '') throw new TerminologyTranslationError('EMPTY_RESULT')
    return translation
  }

  async function store(glossary: Glossary, row: TermRow, name: string) {
    const texts = textsOf(row)
    if (await takeUnanswered(glossary, row)) {
      return model.updateTerminologyContent(glossary, row.contentId, texts)
    }
    const same = await findDuplicateSourceTerm(glossary, texts.srcText)
    if (!same) {
      row.unanswered = texts
      return model.addTerminologyContent(glossary, row)
    }
    const isSame = same.targetText === texts.targetText
    if (!isSame && isShown(row) && (await openReplaceDialog())) {
      await model.updateTerminologyContent(glossary, same.contentId, texts)
      const replaced = model.list.value.find(({ contentId }) => contentId === same.contentId)
      if (replaced) Object.assign(replaced, texts)
    } else if (isSame || !isShown(row)) {
      showUnstored(repeatWarning(glossary), row, name)
    }
    clearAddRow(row)
  }

  const isShown = (row: TermRow) => model.list.value.includes(row)

  /** Finds a new term that the service has stored although its answer was lost. */
  async function takeUnanswered(glossary: Glossary, row: TermRow) {
    const { unanswered } = row
    if (!unanswered || !isNew(row)) return false
    const stored = await findDuplicateSourceTerm(glossary, unanswered.srcText)
    if (!stored || (stored.targetText ?? '') !== unanswered.targetText) return false
    model.takeStored(row, stored)
    await model.loadBaseInfo()
    return true
  }

  /** Looks through the whole glossary, whatever is searched for. */
  async function findDuplicateSourceTerm(glossary: Glossary, text: string) {
    const terms = dataOf(await exportHotwordBase({ ...glossary, keyword: '' }, { quiet: true }))
    return terms.find(({ srcText }) => srcText === text)
  }

  /** Only the last row is of use when it is empty. */
  function clearAddRow(row: TermRow) {
    Object.assign(row, BLANK)
    if (model.list.value.at(-1) !== row) {
      model.list.value = model.list.value.filter(one => one !== row)
    }
  }

  onScopeDispose(async () => {
    await whenSaved([model.baseDetail.value.baseId])
    client.dispose()
  })

  return { showAddRow, submitAddRow, takeUnanswered }
}
