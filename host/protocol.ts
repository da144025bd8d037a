/*
 * Stands between the browser and the application's scheme handlers. The application first declares
 * privileges, then registers handlers; serveRequests has the browser pause matching requests and
 * fails, answers or lets through each one. An answer comes from respond, which turns the browser's
 * address back into the shell's and picks the handler by its scheme. Both sides share the maps of
 * privileges and handlers.
 */
import type { Protocol as Wire } from 'devtools-protocol'
import type { CustomScheme, Privileges, Protocol } from 'electron'
import { registerScheme, toShell } from './addresses'
import { app } from './app'
import { type Chromium, HUB_PAGE, PAGE_ORIGIN } from './chromium'
import { offered } from './not-offered'
import { HostWebContents } from './web-contents'

type Handler = (request: Request) => Response | Promise<Response>

const handlers = new Map<string, Handler>()

let privileged: Map<string, Privileges> | undefined

/** Kinds of request that Electron answers for a scheme with this privilege only. */
const needed: Partial<Record<Wire.Network.ResourceType, keyof Privileges>> = {
  Fetch: 'supportFetchAPI',
  XHR: 'supportFetchAPI',
  Media: 'stream',
}

export const protocol = offered('protocol', {
  registerSchemesAsPrivileged(schemes: CustomScheme[]) {
    if (app.isReady()) {
      throw new Error('protocol.registerSchemesAsPrivileged should be called before app is ready')
    }
    // As in Electron the last call counts.
    privileged = new Map(schemes.map(({ scheme, privileges = {} }) => [scheme, privileges]))
  },
  handle(scheme: string, handler: Handler) {
    // Privileges have to be registered first: a scheme unknown here has neither flag and is
    // refused.
    const { standard, secure } = privileged?.get(scheme) ?? {}
    if (!standard || !secure) {
      throw new Error(`not offered by the host layer: "${scheme}" without "standard" and "secure"`)
    }
    registerScheme(scheme)
    handlers.set(scheme, handler)
  },
}) satisfies Pick<Protocol, 'registerSchemesAsPrivileged' | 'handle'>

type Paused = Wire.Fetch.RequestPausedEvent

/** Answers the requests for the application's own pages, and watches where its windows go. */
export function serveRequests({ connection: { browser } }: Chromium) {
  browser.on('Fetch.requestPaused', paused => {
    const { requestId, request, resourceType, frameId, redirectedRequestId } = paused
    // Only documents are matched to a window's contents, so pictures or scripts never reach
    // mayNavigate.
    const contents = resourceType === 'Document' ? HostWebContents.fromTarget(frameId) : undefined
    if (contents && !contents.mayNavigate(request.url, redirectedRequestId !== undefined)) {
      browser.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    } else if (request.url.startsWith(`${PAGE_ORIGIN}/`) || request.url === HUB_PAGE) {
      void answer(paused)
    } else {
      // A paused request waits until it is continued, failed or fulfilled, so each branch has to
      // end it.
      browser.post('Fetch.continueRequest', { requestId })
    }
  })
  // Everything under PAGE_ORIGIN pauses, but from other addresses only documents do.
  browser.post('Fetch.enable', {
    patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: '*', resourceType: 'Document' }],
  })

  async function answer({ requestId, request, resourceType }: Paused) {
    try {
      const response = await respond(request, resourceType)
      // The protocol carries the body as base64 text, so the whole response is read before any of
      // it is sent.
      const body = Buffer.from(await response.arrayBuffer()).toString('base64')
      const headers = [...response.headers].map(([name, value]) => ({ name, value }))
      browser.post('Fetch.fulfillRequest', {
        requestId,
        responseCode: response.status,
        responseHeaders: headers,
        body,
      })
    } catch (error) {
      // A throw from a handler or a lacking privilege ends here, and the page sees a failed
      // request.
      console.error(`Failed to serve ${request.url}:`, error)
      browser.post('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    }
  }
}

async function respond(
  { url, method, headers, postData }: Wire.Network.Request,
  type: Wire.Network.ResourceType,
) {
  if (url === HUB_PAGE) return new Response('', { headers: { 'content-type': 'text/html' } })
  // Browsers ask every site for a picture of their own accord; Electron doesn't.
  if (url === `${PAGE_ORIGIN}/favicon.ico`) return new Response(null, { status: 204 })
  const address = toShell(url)
  const scheme = address.slice(0, address.indexOf(':'))
  const handler = handlers.get(scheme)
  if (!handler) return new Response('', { status: 404 })
  const privilege = needed[type]
  // A Fetch request needs supportFetchAPI, and without it the handler isn't called. Types that
  // aren't in the table, such as images, need nothing more.
  if (privilege && !privileged?.get(scheme)?.[privilege]) {
    throw new Error(`The scheme "${scheme}" lacks the privilege "${privilege}"`)
  }
  return handler(new Request(address, { method, headers, body: postData }))
}
