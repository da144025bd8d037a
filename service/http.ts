import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http'

/** What is known of a request, or of a socket's opening, from its head. */
export interface Opening {
  method: string
  /** Without the query. */
  path: string
  /** The query as it was sent, without "?". */
  search: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
}

/** A request that has arrived whole. */
export interface ServiceRequest extends Opening {
  body: Buffer
  /** The parameters as the service understood them: JSON, deciphered parameters, or form fields. */
  data?: unknown
  /** Why the service refused the request as malformed. */
  refused?: string
  /** The answer that a test has ordered in place of the service's own work. */
  forced?: Answer
}

export interface Answer {
  status?: number
  headers?: Record<string, string>
  /** A record goes out as JSON, a text as it stands. */
  body?: object | string | Buffer
}

/** An answer, or nothing when the handler has written to `response` itself. */
export type HttpHandler = (
  request: ServiceRequest,
  response: ServerResponse,
) => Answer | undefined | Promise<Answer | undefined>

const allowedHeaders = [
  'Authorization',
  'Cache-Control',
  'Content-MD5',
  'Content-Type',
  'Nonce',
  'X-Ca-Version',
  'x-account-type',
  'x-date',
  'x-language-code',
  'x-page-container',
  'x-platform',
  'x-session',
  'x-trace-id',
  'x-userid',
  'x-workspace-type',
].join(', ')

/** The application's pages have another origin than the service, so browsers ask first. */
export function allowOrigin(request: IncomingMessage, response: ServerResponse) {
  response.setHeader('Access-Control-Allow-Origin', request.headers.origin ?? '*')
  response.setHeader('Access-Control-Expose-Headers', 'Content-Disposition')
  response.setHeader('Vary', 'Origin')
  if (request.method !== 'OPTIONS') return
  response.setHeader('Access-Control-Allow-Methods', 'GET, HEAD, POST')
  response.setHeader('Access-Control-Allow-Headers', allowedHeaders)
  response.setHeader('Access-Control-Allow-Private-Network', 'true')
  response.setHeader('Access-Control-Max-Age', '600')
}

export function describe(request: IncomingMessage): Opening {
  const [path = '/', ...rest] = (request.url ?? '/').split('?')
  const search = rest.join('?')
  return {
    method: request.method ?? 'GET',
    path,
    search,
    query: new URLSearchParams(search),
    headers: request.headers,
  }
}

export async function readRequest(request: IncomingMessage): Promise<ServiceRequest> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  return { ...describe(request), body: Buffer.concat(chunks) }
}

export function send(response: ServerResponse, { status = 200, headers = {}, body = '' }: Answer) {
  const [type, bytes] =
    typeof body === 'string'
      ? ['text/plain; charset=utf-8', Buffer.from(body)]
      : Buffer.isBuffer(body)
        ? ['application/octet-stream', body]
        : ['application/json; charset=utf-8', Buffer.from(JSON.stringify(body))]
  response.writeHead(status, {
    'Content-Type': type,
    'Content-Length': bytes.length,
    'Cache-Control': 'no-store',
    ...headers,
  })
  response.end(bytes)
}
