import { ref } from 'vue'
import { SENSITIVE_CONTENT, UNSUPPORTED_LANGUAGE } from '@/common/speech-cloud-frame'
import type { Glossary } from '../../foundation/api/termbases'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { RefusalError, SessionExpiredError } from '../../foundation/request'
import { toast, untilClosed } from '../../foundation/toast'
import { isFrozen, isManaged } from '../kinds'
import {
  DATA_ERROR,
  dataError,
  FULL,
  isOperationManaged,
  isRefusal,
  type Message,
  NOT_COMPLIANT,
  OPERATION_MANAGED,
  REPEATED,
  type Refusals,
  TOO_LONG,
  tell,
  warning,
} from '../replies'
import type { TerminologyBaseDetail } from './detail-model'
import { validateSpecialTerm } from './device-rules'
import { type Column, isNew, type TermRow } from './terms'
import { TerminologyTranslationError } from './translation-client'

const SHORT_MARK = 1000
const RULE_MARK = 3000

/** The texts that are lost at once, by the message that they share. */
const unstored = new Map<string, string[]>()

export const repeatWarning = ({ glossaryType }: Glossary) =>
  warning(glossaryType === 'IAT' ? 'recognitionTerminologyRepeatWarn' : 'terminologyRepeatWarn')

/** Shows what is wrong with the text of a cell. */
export function useCellErrors(model: TerminologyBaseDetail) {
  const marks = ref(new Map<string, ReturnType<typeof setTimeout>>())
  const keyOf = ({ key }: TermRow, column: Column) => `${key}-${column}`

  function clearMark(row: TermRow, column: Column) {
    clearTimeout(marks.value.get(keyOf(row, column)))
    marks.value.delete(keyOf(row, column))
  }

  function markError(row: TermRow, column: Column, time = SHORT_MARK) {
    clearMark(row, column)
    marks.value.set(
      keyOf(row, column),
      setTimeout(() => clearMark(row, column), time),
    )
  }

  const isMarked = (row: TermRow, column: Column) =>
    row.isFailed === true || marks.value.has(keyOf(row, column))

  /** The rule of translator devices that a text breaks, where they count. */
  function brokenRule(row: TermRow, column: Column) {
    if (!model.baseDetail.value.transDeviceSpecial) return undefined
    const rule = validateSpecialTerm(row[column], column)
    return rule && warning(rule)
  }

  /** Whether a text keeps the rules; if it doesn't, the user is told. */
  function validateCell(row: TermRow, column: Column) {
    const rule = brokenRule(row, column)
    if (!rule) {
      clearMark(row, column)
      return true
    }
    markError(row, column, RULE_MARK)
    tell(rule)
    return false
  }

  /** Names a text that could not be stored, since the user may be elsewhere by then. */
  function showUnstored({ type, text, values }: Message, row: TermRow, lost: string) {
    const message = useI18nMessageGlobal().globalLocaleMsg(text, values)
    const others = unstored.get(message)
    if (others) return void others.push(lost)
    const texts = [lost]
    unstored.set(message, texts)
    // Where the row is out of sight, nobody may miss it.
    const options = model.list.value.includes(row) ? {} : untilClosed
    setTimeout(() => {
      unstored.delete(message)
      toast[type](`${texts.join(', ')}: ${message}`, options)
    })
  }

  /** Says why a text was not stored, and finds out what has become of its termbase. */
  async function reportFailure(error: unknown, glossary: Glossary, row: TermRow, text: string) {
    if (isOperationManaged(error)) await model.refreshOperationManagedState()
    if (isRefusal(error, FULL)) await model.loadBaseInfo()
    const isOnlyFrozen = isFrozen(model.baseDetail.value) && !isManaged(model.baseDetail.value)
    const refusals: Refusals = {
      [OPERATION_MANAGED]: warning(
        isOnlyFrozen ? 'frozenReadOnlyTip' : 'operationManagedReadOnlyTip',
      ),
      [NOT_COMPLIANT]: warning('terminologySensitiveWarn'),
      [REPEATED]: repeatWarning(glossary),
      [TOO_LONG]: warning('characterCountLimitWarn'),
      [FULL]: model.fullWarning(),
      [DATA_ERROR]: { ...dataError, type: isNew(row) ? 'warning' : 'error' },
      [SENSITIVE_CONTENT]: { type: 'error', text: 'textTranslate.sensitiveError' },
      [UNSUPPORTED_LANGUAGE]: { type: 'error', text: 'textTranslate.langNotSupport' },
    }
    const hasCode = error instanceof RefusalError || error instanceof TerminologyTranslationError
    // Of the login itself the user has been told.
    const other =
      error instanceof SessionExpiredError ? 'textTranslate.saveFailed' : 'common.networkErrorWarn'
    showUnstored((hasCode && refusals[error.code]) || { type: 'error', text: other }, row, text)
  }

  return { markError, isMarked, brokenRule, validateCell, showUnstored, reportFailure }
}

export type CellErrors = ReturnType<typeof useCellErrors>
