import { computed, nextTick, onUnmounted, shallowReactive, shallowRef } from 'vue'
import { exportHotwordBase } from '../../foundation/api/termbases'
import { dataOf } from '../../foundation/request'
import {
  FULL,
  isOperationManaged,
  isRefusal,
  type Message,
  TOO_LONG,
  tell,
  tellFailure,
  warning,
} from '../replies'
import type { TermEditingOptions } from './term-editing'
import { ADD_ROW, type Column, type Glossary, oppositeOf, type TermRow, textsOf } from './terms'
import {
  createTerminologyTranslationClient,
  TerminologyTranslationError,
} from './translation-client'

const SHORT_MARK = 1000

interface AddRowOptions extends TermEditingOptions {
  restore: (row: TermRow, column: Column, refused?: string) => void
  mark: (row: TermRow, column: Column, time: number) => void
  validateCell: (row: TermRow, column: Column) => boolean
}

/** A new term on its way into the glossary in which it was typed. */
interface Submission {
  row: TermRow
  /** The cell that was left, and what it said. */
  column: Column
  text: string
  trigger: 'enter' | 'blur'
  glossary: Glossary
  phase: 'translating' | 'storing'
  end?: Promise<void>
}

const translationRefusals: Partial<Record<string, Message>> = {
  '000014': { type: 'error', text: 'textTranslate.sensitiveError' },
  '020002': { type: 'error', text: 'textTranslate.langNotSupport' },
}

/** The row at the end of the table in which new terms are typed, translated and stored. */
export function useAddRow(options: AddRowOptions) {
  const { model, focusCell, askReplacement, restore, mark, validateCell } = options
  const client = createTerminologyTranslationClient()
  const submission = shallowRef<Submission>()
  let shownRows = 0

  const phase = computed(() =>
    submission.value?.row === model.addRow.value ? submission.value?.phase : undefined,
  )

  function show() {
    if (model.isBaseReadOnly.value) return
    const row = model.addRow.value
    if (!row) {
      shownRows += 1
      const key = `${ADD_ROW}-${shownRows}`
      model.list.value.push({ key, contentId: ADD_ROW, srcText: '', targetText: '' })
      focusCell(model.addRow.value!, 'srcText')
      return
    }
    tell(warning('emptyWarning'))
    const empty = emptyColumns(row)
    for (const column of empty) mark(row, column, SHORT_MARK)
    if (empty[0]) focusCell(row, empty[0])
  }

  function emptyColumns(row: TermRow) {
    const columns: Column[] = model.isRecognitionMode.value
      ? ['srcText']
      : ['srcText', 'targetText']
    return columns.filter(column => row[column] === '')
  }

  /** Takes the row away if nothing has been typed in it. */
  function hideBlank() {
    const row = model.addRow.value
    if (row && row.srcText === '' && row.targetText === '') model.removeAddRow()
  }

  const isStoring = (row: TermRow) =>
    submission.value?.row === row && submission.value.phase === 'storing'
  const whenEnded = async () => submission.value?.end

  /** False when the user has gone on to something else, which must not lose the focus. */
  const isWaitedFor = () => document.activeElement === document.body

  /** The user has written on while the service was translating: that counts. */
  const isOutdated = ({ row, column, text }: Submission) =>
    row[column] !== text || row[oppositeOf(column)].trim() !== ''

  function submit(row: TermRow, column: Column, trigger: Submission['trigger']) {
    // It has just been taken away.
    if (model.addRow.value !== row || !model.isSameOwner()) return
    const running = submission.value
    if (running?.row === row && !isOutdated(running)) return
    if (model.isFull.value) return tell(model.fullWarning())
    if (row[column].trim() === '') {
      restore(row, column)
      if (trigger === 'enter') focusCell(row, column)
      return tell(warning('emptyWarning'))
    }
    if (!validateCell(row, column)) return

    const started = shallowReactive<Submission>({
      row,
      column,
      text: row[column],
      trigger,
      glossary: model.openGlossary(),
      phase: 'translating',
    })
    submission.value = started
    started.end = run(started)
    if (trigger === 'enter') (document.activeElement as HTMLElement | null)?.blur()
  }

  async function run(started: Submission) {
    const { row, trigger, glossary } = started
    let isAdded = false
    try {
      isAdded = await store(started)
    } catch (error) {
      handleFailure(error, started)
    }
    if (submission.value === started) submission.value = undefined
    if (!isAdded || trigger !== 'enter' || !model.isOpen(glossary) || model.isFull.value) return
    await nextTick()
    if (model.list.value.at(-1) === row && isWaitedFor()) show()
  }

  /** Answers whether the glossary has got a new term. */
  async function store(started: Submission) {
    const { row, column, glossary } = started
    const isSingle = glossary.glossaryType === 'IAT'
    const opposite = oppositeOf(column)
    if (isSingle) {
      row.targetText = ''
    } else if (row[opposite].trim() === '') {
      const translation = await translate(row[column].trim(), column)
      if (submission.value !== started || isOutdated(started)) return false
      row[opposite] = translation
    }
    started.phase = 'storing'
    if (!isSingle && !validateCell(row, opposite)) return false

    const texts = textsOf(row)
    const same = await findDuplicateSourceTerm(glossary, texts.srcText)
    if (!model.isSameOwner()) return false
    if (!same) {
      await model.addTerminologyContent(glossary, row, texts)
      return true
    }
    if (same.targetText === texts.targetText && model.isOpen(glossary) && model.isNews(same)) {
      model.takeStored(glossary, row, texts, same)
      await model.loadBaseInfo()
      return true
    }
    // Nobody can be asked about a glossary that is no longer in sight.
    if (same.targetText === texts.targetText || !model.isOpen(glossary)) {
      tell(warning(isSingle ? 'recognitionTerminologyRepeatWarn' : 'terminologyRepeatWarn'))
    } else if (await askReplacement()) {
      await model.updateTerminologyContent(glossary, same.contentId, texts)
    }
    clear(row, texts)
    return false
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
  async function findDuplicateSourceTerm(glossary: Glossary, srcText: string) {
    try {
      const terms = dataOf(await exportHotwordBase({ ...glossary, keyword: '' })) ?? []
      return terms.find(term => term.srcText === srcText)
    } catch (error) {
      tellFailure(error)
      throw error
    }
  }

  function clear(row: TermRow, texts: ReturnType<typeof textsOf>) {
    for (const column of ['srcText', 'targetText'] as const) {
      if (row[column] === texts[column]) row[column] = ''
    }
  }

  /** The user has been told, except of a translation that failed. */
  function handleFailure(error: unknown, { row, column, text }: Submission) {
    if (error instanceof TerminologyTranslationError) {
      if (error.code === 'DISPOSED') return
      const refusal = translationRefusals[error.code]
      if (refusal) tell(refusal)
      else tellFailure(undefined)
    } else if (isRefusal(error, TOO_LONG)) {
      row.targetText = ''
      if (isWaitedFor()) focusCell(row, 'targetText')
    } else if (!isOperationManaged(error) && !isRefusal(error, FULL)) {
      restore(row, column, text)
    }
  }

  // A term that was typed last is stored although the user has gone on to another page.
  onUnmounted(() => void whenEnded().finally(client.dispose))

  return { phase, show, hideBlank, submit, isStoring, whenEnded }
}
