import { open } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { get } from 'node:https'
import type { DownloadProgress } from '../bridge/contract'
import { requireAllowedHost } from './address'
import { timedOut } from './failures'

const MOST_REDIRECTS = 5
const PROGRESS_INTERVAL = 500

export const limits = {
  /** Silence on the connection. */
  silence: 30_000,
  /** A connection that is alive but brings no more of the file. */
  noData: 60_000,
  noDataCheck: 10_000,
}

export interface Transfer {
  /** Its abort, for whatever reason, ends the transfer with that reason. */
  controller: AbortController
  onProgress(progress: DownloadProgress): void
}

/** Streams the file at the address to the path and tells its size. A failure leaves a part of the file. */
export async function downloadFile(url: URL, path: string, transfer: Transfer) {
  const { controller } = transfer
  try {
    return await writeFile(await followRedirects(url, transfer), path, transfer)
  } catch (error) {
    // Keeps an earlier reason; otherwise nothing of the connection may outlive the failure.
    controller.abort(error)
    throw controller.signal.reason
  }
}

async function followRedirects(url: URL, transfer: Transfer) {
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    requireAllowedHost(url)
    const response = await send(url, transfer)
    const { statusCode = 0, headers } = response
    if (statusCode === 200) return response
    response.destroy()
    const isRedirect = statusCode === 301 || statusCode === 302
    if (!isRedirect || !headers.location) throw new Error(`HTTP ${statusCode}`)
    url = new URL(headers.location, url)
  }
  throw new Error('Too many redirects')
}

function send(url: URL, { controller }: Transfer) {
  return new Promise<IncomingMessage>((resolve, reject) => {
    const request = get(url, { signal: controller.signal, timeout: limits.silence }, resolve)
    request.on('timeout', () => controller.abort(timedOut()))
    request.on('error', reject)
  })
}

async function writeFile(response: IncomingMessage, path: string, transfer: Transfer) {
  const total = Number.parseInt(response.headers['content-length'] ?? '', 10) || 0
  const { controller, onProgress } = transfer
  const file = await open(path, 'w')
  const report = progressReporter(total, onProgress)
  let transferred = 0
  let lastDataTime = Date.now()
  const watchdog = setInterval(() => {
    if (Date.now() - lastDataTime > limits.noData) controller.abort(timedOut())
  }, limits.noDataCheck)

  try {
    for await (const chunk of response) {
      await file.writeFile(chunk)
      transferred += chunk.length
      lastDataTime = Date.now()
      report(transferred)
    }
  } finally {
    clearInterval(watchdog)
    await file.close()
  }
  controller.signal.throwIfAborted()
  if (total && transferred !== total) {
    throw new Error(`The file ended after ${transferred} of ${total} bytes`)
  }
  return transferred
}

function progressReporter(total: number, onProgress: Transfer['onProgress']) {
  let lastTime = Date.now()
  let lastSize = 0
  return (transferred: number) => {
    const elapsed = Date.now() - lastTime
    if (elapsed < PROGRESS_INTERVAL) return
    onProgress({
      percent: total && Math.round((transferred / total) * 100),
      transferred,
      total,
      bytesPerSecond: Math.round(((transferred - lastSize) * 1000) / elapsed),
    })
    lastTime = Date.now()
    lastSize = transferred
  }
}
