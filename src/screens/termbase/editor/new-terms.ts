import { nextTick, onScopeDispose, shallowReactive } from 'vue'
import { createQueue } from '@/common/queue'
import { exportHotwordBase, type TermPair } from '../../foundation/api/termbases'
import { dataOf, RefusalError } from '../../foundation/request'
import {
  DATA_ERROR,
  dataError,
  isOperationManaged,
  isRefusal,
  type Message,
  TOO_LONG,
  tell,
  tellFailure,
  warning,
} from '../replies'
import type { CellErrors } from './cell-errors'
import type { TerminologyBaseDetail } from './detail-model'
import type { KeptRows } from './kept-rows'
import {
  COLUMNS,
  type Column,
  type Glossary,
  isBlank,
  isNew,
  oppositeOf,
  type TermRow,
  type TermTexts,
  textsOf,
} from './terms'
import {
  createTerminologyTranslationClient,
  TerminologyTranslationError,
} from './translation-client'

/** Whoever has typed nothing for so long doesn't take a question for the next cell. */
const PAUSE = 1000

/** The editor, as its terms need it. */
export interface TermEditor {
  model: TerminologyBaseDetail
  /** Scrolls a cell into view and lets the user type in it. */
  focusCell: (row: TermRow, column: Column) => void
  isFocused: (row: TermRow, column: Column) => boolean
  /** Asks whether a new term may take the place of the one with the same source. Nobody may answer. */
  askReplacement: () => Promise<boolean | undefined>
}

/** A new term on its way into the glossary in which it was typed. */
interface Submission {
  row: TermRow
  /** The cell that was left, and what it said. */
  column: Column
  text: string
  glossary: Glossary
  /** What the service gets, once both texts are there. */
  sent?: TermTexts
  /** Whether the service has answered. */
  end?: Promise<boolean>
}

const translationRefusals: Partial<Record<string, Message>> = {
  '000014': { type: 'error', text: 'textTranslate.sensitiveError' },
  '020002': { type: 'error', text: 'textTranslate.langNotSupport' },
}

/**
 * The rows at the end of the table in which new terms are typed. Each goes on by itself while the
 * user types the next one: translated at once, and stored in its turn.
 */
export function useNewTerms(editor: TermEditor, errors: CellErrors, kept: KeptRows) {
  const { model, focusCell, isFocused, askReplacement } = editor
  const { mark, restore, validateCell } = errors
  const { keep, broughtBack, unanswered } = kept
  const client = createTerminologyTranslationClient()
  const submissions = shallowReactive(new Map<TermRow['key'], Submission>())
  const inTurn = createQueue()
  const oneQuestionAtATime = createQueue()

  const isLast = (row: TermRow) => model.list.value.at(-1) === row
  const submissionOf = (row: TermRow) => submissions.get(row.key)

  function phase(row: TermRow) {
    const submission = submissionOf(row)
    return submission && (submission.sent ? 'storing' : 'translating')
  }

  /** Whether the row holds a term that the service hasn't taken, and that nobody is typing any more. */
  const isLeftBehind = (row: TermRow) =>
    isNew(row) &&
    !isBlank(row) &&
    !submissions.has(row.key) &&
    (!isLast(row) || broughtBack.has(row.key) || model.isBaseReadOnly.value)

  /** Opens a row for the next term, or points at what the open one lacks. */
  function show() {
    if (model.isBaseReadOnly.value) return
    const row = model.addRow.value
    const empty = row && !submissions.has(row.key) ? emptyColumns(row) : []
    if (!row || !empty[0]) {
      if (model.hasRoom.value) focusCell(model.openAddRow(), 'srcText')
      return
    }
    tell(warning('emptyWarning'))
    for (const column of empty) mark(row, column)
    focusCell(row, empty[0])
  }

  function emptyColumns(row: TermRow) {
    const columns: Column[] = model.isRecognitionMode.value
      ? ['srcText']
      : ['srcText', 'targetText']
    return columns.filter(column => row[column] === '')
  }

  /** Takes the last row away if nothing has been typed in it, and answers whether it has. */
  function hideBlank() {
    const row = model.addRow.value
    if (!row || !isBlank(row)) return false
    model.removeRow(row)
    return true
  }

  /**
   * Settles when the new terms have been stored or refused, those sent again meanwhile too; false if
   * one of them had no answer.
   */
  async function whenEnded() {
    const answers: (boolean | undefined)[] = []
    while (submissions.size > 0) {
      answers.push(...(await Promise.all([...submissions.values()].map(({ end }) => end))))
    }
    return !answers.includes(false)
  }

  /** The user has written on while the service was at work: that counts. */
  const isOutdated = (submission: Submission) => {
    const { row, column, text } = submission
    if (submissionOf(row) !== submission) return true
    return row[column] !== text || row[oppositeOf(column)].trim() !== ''
  }

  /** Sends a new term on its way; false when it can't go. */
  function submit(row: TermRow, column: Column) {
    // It has just been taken away.
    if (!model.list.value.includes(row) || !model.isSameAccount()) return false
    const running = submissionOf(row)
    // What has changed since it was sent is stored when its cell is left.
    if (running && (running.sent || !isOutdated(running))) return true
    const others = [...submissions.values()].filter(
      other => other !== running && model.isOpen(other.glossary),
    ).length
    if (model.currentContentCount.value + others >= model.maxContentCount.value) {
      tell(model.fullWarning())
      return false
    }
    if (row[column].trim() === '') {
      restore(row, column)
      tell(warning('emptyWarning'))
      return false
    }
    if (!validateCell(row, column)) return false

    const glossary = model.openGlossary()
    const submission = shallowReactive<Submission>({ row, column, text: row[column], glossary })
    submissions.set(row.key, submission)
    keep(glossary, row, 'sent')
    submission.end = run(submission)
    return true
  }

  async function run(submission: Submission) {
    const { row, glossary } = submission
    const isReplaced = () => submissionOf(row) !== submission
    let isAnswered = true
    try {
      const completed = complete(submission)
      const stored = inTurn(async () => {
        const texts = await completed
        return texts && (await store(submission, texts))
      })
      // A translation that fails is told at once, whatever is before it.
      const [texts, same] = await Promise.all([completed, stored])
      if (texts && same) await oneQuestionAtATime(() => replace(submission, texts, same))
    } catch (error) {
      // Nobody needs it any more.
      if (isReplaced()) return true
      handleFailure(error, submission)
      isAnswered = isAnswer(error)
    }
    if (isReplaced()) return true
    submissions.delete(row.key)
    // Once stored, it is a change that had no answer.
    if ((isAnswered || !isNew(row)) && model.isSameAccount()) keep(glossary, row, 'answered')
    return isAnswered
  }

  /** Finds the missing half of a term; nothing when the user has written it meanwhile. */
  async function complete(submission: Submission) {
    const { row, column, glossary } = submission
    const isSingle = glossary.glossaryType === 'IAT'
    const opposite = oppositeOf(column)
    if (isSingle) {
      row.targetText = ''
    } else if (row[opposite].trim() === '') {
      const translation = await translate(row[column].trim(), column)
      if (isOutdated(submission)) return
      row[opposite] = translation
    }
    if (!isSingle && !validateCell(row, opposite)) return
    submission.sent = textsOf(row)
    keep(glossary, row, 'sent')
    return submission.sent
  }

  /** Answers the term with the same source that the glossary has already, if the user must choose. */
  async function store({ row, glossary }: Submission, texts: TermTexts) {
    if (!model.isSameAccount() || model.isBaseReadOnly.value) return
    const terms = await loadTerms(glossary)
    if (!model.isSameAccount()) return
    if (await takeUnanswered(glossary, row, terms)) {
      return model.updateTerminologyContent(glossary, row.contentId, texts, row)
    }
    const same = terms.find(({ srcText }) => srcText === texts.srcText)
    if (!same) return void (await add(glossary, row, texts))
    if (same.targetText !== texts.targetText || model.isUnclear(same)) return same
    if (model.isOpen(glossary) && model.isNews(same)) {
      model.takeStored(glossary, row, texts, same)
      await model.loadBaseInfo()
    } else {
      tellRepeated(glossary)
      clear(row, texts)
    }
  }

  async function add(glossary: Glossary, row: TermRow, texts: TermTexts) {
    unanswered.set(row.key, texts)
    try {
      await model.addTerminologyContent(glossary, row, texts)
      unanswered.delete(row.key)
    } catch (error) {
      if (error instanceof RefusalError) unanswered.delete(row.key)
      throw error
    }
  }

  /** Finds the term that the service has stored of a row although its answer got lost. */
  async function takeUnanswered(glossary: Glossary, row: TermRow, terms: TermPair[]) {
    const sent = unanswered.get(row.key)
    const isOther = ({ contentId }: TermPair) =>
      [...kept.rows.values()].some(other => other !== row && other.contentId === contentId)
    const stored = terms.find(
      term =>
        term.srcText === sent?.srcText &&
        (term.targetText ?? '') === sent.targetText &&
        !isOther(term),
    )
    if (!sent || !stored) return false
    unanswered.delete(row.key)
    model.takeStored(glossary, row, sent, stored)
    await model.loadBaseInfo()
    return true
  }

  /** Settles when each of these rows is known to be new or stored. */
  async function settle(glossary: Glossary, rows: TermRow[]) {
    if (!rows.some(isNew)) return
    await whenEnded()
    const unclear = rows.filter(row => isNew(row) && unanswered.has(row.key))
    if (unclear.length === 0) return
    const terms = await loadTerms(glossary)
    // One that the list shows is the user's to keep or to delete.
    for (const row of unclear) await takeUnanswered(glossary, row, terms.filter(model.isNews))
  }

  async function replace({ row, glossary }: Submission, texts: TermTexts, same: TermPair) {
    await whenTypingPauses(glossary)
    // Nobody can be asked about a glossary that is no longer in sight: the term waits there.
    if (!model.isOpen(glossary)) return tellRepeated(glossary)
    const wasOpen = hideBlank()
    const isConfirmed = await askReplacement()
    if (wasOpen && model.isOpen(glossary)) show()
    if (isConfirmed === undefined) return tellRepeated(glossary)
    if (isConfirmed) await model.updateTerminologyContent(glossary, same.contentId, texts)
    clear(row, texts)
  }

  const tellRepeated = ({ glossaryType }: Glossary) =>
    tell(
      warning(
        glossaryType === 'IAT' ? 'recognitionTerminologyRepeatWarn' : 'terminologyRepeatWarn',
      ),
    )

  /** Keys that are meant for a cell must not answer a question. */
  async function whenTypingPauses(glossary: Glossary) {
    const typed = () => (document.activeElement as HTMLInputElement | null)?.value
    let before: string | undefined
    while (model.isOpen(glossary)) {
      before = typed()
      await new Promise(resolve => setTimeout(resolve, PAUSE))
      if (typed() === before && !isHalfWritten()) return
    }
  }

  function isHalfWritten() {
    const row = model.addRow.value
    const isTypedIn = row && (isFocused(row, 'srcText') || isFocused(row, 'targetText'))
    return isTypedIn && !isBlank(row)
  }

  async function translate(text: string, column: Column) {
    const { source, target } = model.baseDetail.value
    const languages = column === 'srcText' ? { source, target } : { source: target, target: source }
    const translation = await client.translate({ text, ...languages })
    if (translation.trim() === '') {
      throw new TerminologyTranslationError('Empty translation result', 'EMPTY_RESULT')
    }
    return translation
  }

  /** Looks through the whole glossary, whatever is searched for. */
  async function loadTerms(glossary: Glossary) {
    try {
      return dataOf(await exportHotwordBase({ ...glossary, keyword: '' })) ?? []
    } catch (error) {
      tellFailure(error, { [DATA_ERROR]: dataError })
      throw error
    }
  }

  /** Only the last row is of use when it is empty. */
  function clear(row: TermRow, texts: TermTexts) {
    for (const column of COLUMNS) {
      if (row[column] === texts[column]) row[column] = ''
    }
    if (isBlank(row) && !isLast(row)) model.removeRow(row)
  }

  /** The user has been told, except of a translation that failed. What was typed stays in its row. */
  function handleFailure(error: unknown, { row, column }: Submission) {
    if (error instanceof TerminologyTranslationError) {
      if (error.code === 'DISPOSED') return
      const refusal = translationRefusals[error.code]
      if (refusal) tell(refusal)
      else tellFailure(undefined)
    } else if (isRefusal(error, TOO_LONG)) {
      row.targetText = ''
      // Whoever types elsewhere must not lose the focus.
      if (document.activeElement === document.body) focusCell(row, 'targetText')
    } else if (!isOperationManaged(error)) {
      mark(row, column)
    }
  }

  onScopeDispose(async () => {
    // A term that was typed last is sent as its cell goes away, and stored all the same.
    await nextTick()
    await whenEnded()
    client.dispose()
  })

  return { phase, isLeftBehind, show, hideBlank, submit, submissionOf, whenEnded, settle }
}

/** Whether the service has said no, which it would say again. */
const isAnswer = (error: unknown) =>
  error instanceof TerminologyTranslationError
    ? error.code in translationRefusals
    : error instanceof RefusalError
