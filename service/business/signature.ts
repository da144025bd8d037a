import type { ServiceRequest } from '../http'
import { businessClient } from '../keys'
import { findSignatureFault, md5 } from '../signature'
import type { Form } from './form'

const client = { scheme: 'Quorvix', ...businessClient }

/** What is wrong with the signature of a business request, if anything. */
export function findBusinessFault(request: ServiceRequest, form?: Form, now = Date.now()) {
  const content = {
    path: request.path,
    queries: signedQueries(request.query),
    contentMd5: digest(request.body, form),
    contentType: form
      ? 'multipart/form-data'
      : (request.headers['content-type'] ?? 'application/json'),
  }
  return findSignatureFault(request, content, client, now)
}

/** A form's digest covers its texts only; every line feed counts as CR LF. */
function digest(body: Buffer, form?: Form) {
  if (body.length === 0) return ''
  if (!form) return md5(body.toString('utf8').replaceAll('\n', '\r\n'))
  // Browsers send a form's line feeds as CR LF already.
  const texts = form.texts.map(([, value]) => value.replaceAll('\r\n', '\n')).join('')
  return md5(texts.replaceAll('\n', '\r\n'))
}

/** Parameters that stood in the address itself go unsigned, and they come first. */
function signedQueries(query: URLSearchParams) {
  const pairs = [...query]
  return [...pairs.keys(), pairs.length].map(start =>
    new URLSearchParams(pairs.slice(start)).toString(),
  )
}
