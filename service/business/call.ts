/*
 * Wraps business handlers in the checks that their requests have in common. `openBusinessEndpoint`
 * reads the body, checks signature, nonce and method, looks up the session and runs the handler
 * inside `replyOf`. `businessEndpoint` builds on it: it demands a signed-in user and works out
 * whose data is meant. Faults of the request itself are answered with an HTTP status through
 * `refuse`, while a `Refusal` thrown by a handler is left to `replyOf`.
 */
import type { Account, Accounts, Enterprise } from '../accounts/accounts'
import { type Fields, isRecord, parsed } from '../fields'
import type { Answer, HttpHandler, ServiceRequest } from '../http'
import { type ApiReply, Refusal, replyOf, SESSION_EXPIRED } from '../reply'
import type { UsedNonces } from '../signature'
import { type FormFile, formFields, readForm } from './form'
import { findBusinessFault } from './signature'

/** A business request whose signature has been found right. */
export interface OpenBusinessCall {
  /** The JSON body, or the text fields of a form. */
  fields: Fields
  /** The files of a form, in its order. */
  files: FormFile[]
  /** The signed-in user, if there is one. */
  account?: Account
  language: 'zh_CN' | 'en'
  request: ServiceRequest
}

export interface BusinessCall extends OpenBusinessCall {
  account: Account
  /** The enterprise in whose workspace the user asks; absent in the personal workspace. */
  enterprise?: Enterprise
  /** Whose data the request is about: the user's own, or those of the enterprise. */
  owner: string
}

export type BusinessHandler = (call: BusinessCall) => ApiReply | Promise<ApiReply>
export type OpenBusinessHandler = (call: OpenBusinessCall) => ApiReply | Promise<ApiReply>

interface Gate {
  accounts: Accounts
  nonces: UsedNonces
}

export function businessEndpoint(gate: Gate, handler: BusinessHandler): HttpHandler {
  return openBusinessEndpoint(gate, call => {
    const { account } = call
    if (!account) throw new Refusal(SESSION_EXPIRED, 'The session has expired')
    const inEnterprise = call.request.headers['x-workspace-type'] === 'enterprise'
    // A user without an enterprise who sends the header is not refused but works in the personal
    // workspace.
    const enterprise = inEnterprise ? gate.accounts.enterpriseOf(account) : undefined
    // The prefix keeps users and enterprises apart even if their ids were equal; the id `ent-1001`
    // gives `enterprise-ent-1001`.
    const owner = enterprise ? `enterprise-${enterprise.enterpriseId}` : `user-${account.userid}`
    return handler({ ...call, account, enterprise, owner })
  })
}

export function openBusinessEndpoint(
  { accounts, nonces }: Gate,
  handler: OpenBusinessHandler,
): HttpHandler {
  return async request => {
    const { headers } = request
    const contentType = headers['content-type'] ?? ''
    const isForm = contentType.startsWith('multipart/form-data')
    const form = isForm ? await readForm(request.body, contentType) : undefined
    if (isForm && !form) return refuse(request, 400, 'The form can not be read')
    // An empty body is read as `{}`, so calls without parameters pass the record check below.
    request.data = form ?? parsed(request.body.toString('utf8') || '{}')

    const fault = findBusinessFault(request, form)
    if (fault) return refuse(request, 401, fault)
    // Comes after the signature check, so a wrongly signed request does not use up a nonce.
    if (!nonces.use(String(headers.nonce))) return refuse(request, 401, 'The nonce was used before')
    if (request.method !== 'POST') return refuse(request, 405, 'Only POST is answered')
    // A forced answer replaces the session lookup and the handler, but signature, nonce and method
    // must still be right.
    if (request.forced) return request.forced

    const session = String(headers['x-session'] ?? '')
    // Finding no account is no refusal here, since open handlers also serve users who are not
    // signed in.
    const account = accounts.bySession(session, String(headers['x-userid'] ?? ''))
    const language = headers['x-language-code'] === 'zh_CN' ? 'zh_CN' : 'en'
    const fields = form ? formFields(form) : request.data
    if (!isRecord(fields)) return refuse(request, 400, 'The body is not a JSON record')
    const call = { fields, files: form?.files ?? [], account, language, request } as const
    return { body: await replyOf(() => handler(call)) }
  }
}

function refuse(request: ServiceRequest, status: number, reason: string): Answer {
  // Notes the reason on the request too, beside the answer that carries it as `desc`.
  request.refused = reason
  return { status, body: { code: String(status), desc: reason, data: null } }
}
