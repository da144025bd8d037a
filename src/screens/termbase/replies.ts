import type { TerminologyBase } from '../foundation/api/termbases'
import { showFailure } from '../foundation/failure'
import { useI18nMessageGlobal } from '../foundation/locales'
import { type ApiReply, dataOf, RefusalError } from '../foundation/request'
import { toast } from '../foundation/toast'

/** The codes with which the termbase service refuses. */
export const DATA_ERROR = '101003'
export const OPERATION_MANAGED = '500004'
export const NOT_COMPLIANT = '610012'
export const REPEATED = '610013'
export const FULL = '610014'
export const TERMS_GONE = '610015'
export const NAME_TAKEN = '610016'
export const NO_VALID_DATA = '610017'
export const TOO_LONG = '610018'
export const NO_TERMS = '610019'

export interface Message {
  type: 'error' | 'warning'
  /** Key of the text. */
  text: string
  values?: Record<string, unknown>
}

/** What the user is told of a refusal, by its code. */
export type Refusals = Partial<Record<string, Message>>

export const dataError: Message = { type: 'error', text: 'common.dataErrorWarn' }

export const warning = (text: string, values?: Record<string, unknown>): Message => ({
  type: 'warning',
  text: `terminologyDatabase.${text}`,
  values,
})

export function tell({ type, text, values }: Message) {
  toast[type](useI18nMessageGlobal().globalLocaleMsg(text, values))
}

export const isRefusal = (error: unknown, code: string) =>
  error instanceof RefusalError && error.code === code

/** The service's own people keep the termbase now. */
export const isOperationManaged = (error: unknown) => isRefusal(error, OPERATION_MANAGED)

/** Tells why a request failed. A refusal that isn't listed is blamed on the network, as a failure is. */
export function tellFailure(error: unknown, refusals: Refusals = {}) {
  if (!(error instanceof RefusalError)) return showFailure(error)
  const message = refusals[error.code]
  if (message) tell(message)
  else showFailure()
}

/** The termbase that a reply describes; without one it is as good as none. */
export function baseOf(reply: ApiReply<TerminologyBase | null>) {
  const base = dataOf(reply)
  if (!base) throw new Error()
  return base
}
