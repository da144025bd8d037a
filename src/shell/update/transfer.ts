import { open } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { type IncomingMessage, net } from 'electron'
import type { DownloadProgress } from '../bridge/contract'
import { requireAllowedHost } from './address'
import { timedOut } from './failures'

const MOST_REDIRECTS = 5
const PROGRESS_INTERVAL = 500

export const limits = {
  /** How long nothing may arrive. */
  silence: 30_000,
}

export interface Transfer {
  /** Its abort, for whatever reason, ends the transfer with that reason. */
  controller: AbortController
  onProgress(progress: DownloadProgress): void
}

interface Answer {
  status: number
  /** Where the file has moved to. */
  location?: string
  response?: IncomingMessage
}

/** Streams the file at the address to the path and tells its size. A failure leaves a part of the file. */
export async function downloadFile(url: URL, path: string, { controller, onProgress }: Transfer) {
  const silence = setTimeout(() => controller.abort(timedOut()), limits.silence)
  try {
    const response = await followRedirects(url, controller.signal, () => silence.refresh())
    const report = progressReporter(lengthOf(response), onProgress)
    const transferred = await writeFile(response, path, size => {
      silence.refresh()
      report(size)
    })
    controller.signal.throwIfAborted()
    return transferred
  } catch (error) {
    // Keeps an earlier reason; otherwise nothing of the connection may outlive the failure.
    controller.abort(error)
    throw controller.signal.reason
  } finally {
    clearTimeout(silence)
  }
}

async function followRedirects(url: URL, signal: AbortSignal, onAnswer: () => void) {
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    requireAllowedHost(url)
    if (url.protocol !== 'https:') throw new Error(`Protocol "${url.protocol}" not supported`)
    const { status, location, response } = await send(url, signal)
    onAnswer()
    if (status === 200 && response) return response
    const isRedirect = status === 301 || status === 302
    if (!isRedirect || !location) throw new Error(`HTTP ${status}`)
    url = new URL(location)
  }
  throw new Error('Too many redirects')
}

/** Through the browser's own network, which knows the system's proxy and its certificates. */
function send(url: URL, signal: AbortSignal) {
  signal.throwIfAborted()
  return new Promise<Answer>((resolve, reject) => {
    const request = net.request({ url: url.href, redirect: 'manual', cache: 'no-store' })
    // The announced length is to be that of the file.
    request.setHeader('Accept-Encoding', 'identity')
    // The request ends here: the next address gets its own.
    request.on('redirect', (status, _, location) => resolve({ status, location }))
    request.on('response', response => {
      // Whoever reads the response hears of its failure, also when that comes first.
      response.on('error', () => {})
      resolve({ status: response.statusCode, response })
    })
    request.on('error', reject)
    signal.addEventListener('abort', () => {
      request.abort()
      reject(signal.reason)
    })
    request.end()
  })
}

const lengthOf = ({ headers }: IncomingMessage) =>
  Number.parseInt(`${headers['content-length']}`, 10) || 0

async function writeFile(
  response: IncomingMessage,
  path: string,
  onData: (transferred: number) => void,
) {
  const file = await open(path, 'w')
  let transferred = 0
  try {
    // Electron's type leaves out that it is a stream.
    for await (const chunk of response as unknown as Readable) {
      await file.writeFile(chunk)
      transferred += chunk.length
      onData(transferred)
    }
  } finally {
    await file.close()
  }
  const total = lengthOf(response)
  if (total && transferred !== total) {
    throw new Error(`The file ended after ${transferred} of ${total} bytes`)
  }
  return transferred
}

function progressReporter(total: number, onProgress: Transfer['onProgress']) {
  let lastTime = performance.now()
  let lastSize = 0
  return (transferred: number) => {
    const elapsed = performance.now() - lastTime
    if (elapsed < PROGRESS_INTERVAL) return
    onProgress({
      percent: total && Math.round((transferred / total) * 100),
      transferred,
      total,
      bytesPerSecond: Math.round(((transferred - lastSize) * 1000) / elapsed),
    })
    lastTime = performance.now()
    lastSize = transferred
  }
}
