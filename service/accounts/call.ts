/*
 * Turns a handler for account requests into an HTTP handler that does the checking around it. A
 * request passes the signature check, then the nonce check, and then its envelope is opened and
 * read into a call. A successful reply is sealed again, while a failed one stays readable. Faults
 * found before the envelope is opened are answered with status 401.
 */
import { type Fields, filledText, isRecord, parsed, record } from '../fields'
import type { HttpHandler, ServiceRequest } from '../http'
import { accountClient } from '../keys'
import { type ApiReply, INVALID, ok, Refusal, replyOf, SUCCESS } from '../reply'
import { findSignatureFault, md5, type UsedNonces } from '../signature'
import { openEnvelope, sealEnvelope } from './envelope'

const client = { scheme: 'account', ...accountClient }

/** An account request whose signature and envelope have been found right. */
export interface AccountCall {
  param: Fields
  device: { modelid: string; deviceid: string }
}

export type AccountHandler = (call: AccountCall) => ApiReply | Promise<ApiReply>

/** `path` is the one below the account service's base address, as clients sign it. */
export function accountEndpoint(
  nonces: UsedNonces,
  path: string,
  handler: AccountHandler,
): HttpHandler {
  return async request => {
    // The order matters: the nonce is used up only once the signature is right, so a badly signed
    // request can't spend it.
    const fault =
      findAccountFault(request, path) ??
      (nonces.use(String(request.headers.nonce)) ? undefined : 'The nonce was used before')
    if (fault) {
      request.refused = fault
      return { status: 401, body: { code: '401', desc: fault } }
    }

    const reply = await replyOf(() => {
      // Reading the call inside replyOf lets its refusals become replies, just like those of the
      // handler.
      const call = readCall(openEnvelope(request.body.toString('utf8')))
      request.data = call.param
      // A forced request is still opened and its parameters noted, but the handler does not run.
      // The ok() is only a filler, since the forced answer is returned below.
      return request.forced ? ok() : handler(call)
    })
    if (request.forced) return request.forced
    // Failures go out in the clear: clients have to understand both.
    if (reply.code !== SUCCESS) return { body: reply }
    return { body: sealEnvelope(JSON.stringify(reply)) }
  }
}

function readCall(text = ''): AccountCall {
  const envelope = parsed(text)
  if (!isRecord(envelope)) throw new Refusal('020001', 'The envelope can not be read')
  const base = record(envelope, 'base')
  if (filledText(base, 'appid') !== accountClient.appid) {
    throw new Refusal('010004', 'The application is unknown')
  }
  // A version 4 UUID in lower case; capital letters are refused.
  const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/
  if (!uuid.test(filledText(base, 'traceid')) || filledText(base, 'version') !== '1.1') {
    throw new Refusal(INVALID, 'traceid or version is malformed')
  }
  // The result is not kept: the call is there for the check it makes on the field.
  filledText(base, 'ua')
  return {
    param: record(envelope, 'param'),
    device: { modelid: filledText(base, 'modelid'), deviceid: filledText(base, 'devid') },
  }
}

export function findAccountFault(request: ServiceRequest, path: string, now = Date.now()) {
  const content = {
    path,
    queries: [''],
    contentMd5: md5(request.body.toString('utf8')),
    contentType: 'application/json',
  }
  return findSignatureFault(request, content, client, now)
}
