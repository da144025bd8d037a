import { open } from 'node:fs/promises'
import type { DownloadProgress } from '../bridge/contract'
import { httpGet } from '../http-get'
import { requireAllowedHost } from './address'

const MOST_REDIRECTS = 5
const PROGRESS_INTERVAL = 500
/** The announced length is to be that of the file. */
const headers = { 'Accept-Encoding': 'identity' }

export interface Transfer {
  /** Its abort, for whatever reason, ends the transfer with that reason. */
  controller: AbortController
  onProgress(progress: DownloadProgress): void
}

/** Streams the file at the address to the path and tells its size. A failure leaves a part of the file. */
export function downloadFile(url: URL, path: string, { controller, onProgress }: Transfer) {
  const request = { headers, cache: 'no-store' } as const
  const options = { ...request, check, mostRedirects: MOST_REDIRECTS, controller }
  return httpGet(url, options, async ({ status, isMoved, length, body }) => {
    if (isMoved) throw new Error('Too many redirects')
    if (status !== 200) throw new Error(`HTTP ${status}`)
    const report = progressReporter(length, onProgress)
    const file = await open(path, 'w')
    let transferred = 0
    try {
      for await (const chunk of body) {
        await file.writeFile(chunk)
        transferred += chunk.length
        report(transferred)
      }
    } finally {
      await file.close()
    }
    if (length && transferred !== length)
      throw new Error(`The file ended after ${transferred} of ${length} bytes`)
    return transferred
  })
}

function check(url: URL) {
  requireAllowedHost(url)
  if (url.protocol !== 'https:') throw new Error(`Protocol "${url.protocol}" not supported`)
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
