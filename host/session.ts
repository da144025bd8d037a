import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import type { Session } from 'electron'
import { toShell } from './addresses'
import { app } from './app'
import type { Chromium } from './chromium'
import { HostEvent } from './event'
import { net } from './net'
import { emitterOf } from './not-offered'
import { protocol } from './protocol'
import { HostWebContents } from './web-contents'

class HostSession extends emitterOf('session') {
  readonly protocol = protocol
  fetch = net.fetch

  /** The layer grants its own pages what they need when it starts. */
  setPermissionRequestHandler() {}
  setPermissionCheckHandler() {}
}

export const defaultSession = new HostSession() satisfies Pick<
  Session,
  'setPermissionRequestHandler' | 'setPermissionCheckHandler'
>

type DownloadState = 'progressing' | 'completed' | 'cancelled' | 'interrupted'

/** A file that a page saves. */
class DownloadItem extends emitterOf('DownloadItem') {
  readonly #begin: Protocol.Browser.DownloadWillBeginEvent
  readonly #cancel: () => void
  #savePath = ''
  #state: DownloadState = 'progressing'
  #received = 0
  #total = 0

  constructor(begin: Protocol.Browser.DownloadWillBeginEvent, cancel: () => void) {
    super()
    this.#begin = begin
    this.#cancel = cancel
  }

  getURL() {
    return toShell(this.#begin.url)
  }

  getFilename() {
    return this.#begin.suggestedFilename
  }

  getSavePath() {
    return this.#savePath
  }

  setSavePath(path: string) {
    this.#savePath = path
  }

  getState() {
    return this.#state
  }

  getReceivedBytes() {
    return this.#received
  }

  getTotalBytes() {
    return this.#total
  }

  cancel() {
    this.#cancel()
  }

  progress(received: number, total: number) {
    this.#received = received
    this.#total = total
    this.emit('updated', new HostEvent(), 'progressing')
  }

  finish(state: DownloadState) {
    this.#state = state
    this.emit('done', new HostEvent(), state)
  }
}

/** A name that no file has yet: "report.pdf", then "report (1).pdf". */
function freePath(folder: string, filename: string) {
  const { name, ext } = parse(filename)
  let path = join(folder, filename)
  for (let count = 1; existsSync(path); count++) path = join(folder, `${name} (${count})${ext}`)
  return path
}

export function watchDownloads({ connection: { browser } }: Chromium) {
  const items = new Map<string, DownloadItem>()
  // Chromium writes under a name of its own; the file gets its real one when it is whole.
  const folder = join(app.getPath('userData'), 'downloads')
  browser.post('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })
  browser.on('Browser.downloadWillBegin', begin => {
    const cancel = () => browser.post('Browser.cancelDownload', { guid: begin.guid })
    const item = new DownloadItem(begin, cancel)
    items.set(begin.guid, item)
    const event = new HostEvent()
    defaultSession.emit('will-download', event, item, HostWebContents.fromTarget(begin.frameId))
    if (event.defaultPrevented) cancel()
  })
  browser.on('Browser.downloadProgress', ({ guid, state, receivedBytes, totalBytes }) => {
    const item = items.get(guid)
    if (!item) return
    item.progress(receivedBytes, totalBytes)
    if (state === 'inProgress') return
    items.delete(guid)
    if (state === 'canceled') {
      item.finish('cancelled')
      return
    }
    try {
      if (!item.getSavePath()) {
        mkdirSync(app.getPath('downloads'), { recursive: true })
        item.setSavePath(freePath(app.getPath('downloads'), item.getFilename()))
      }
      renameSync(join(folder, guid), item.getSavePath())
      item.finish('completed')
    } catch (error) {
      console.error('A download could not be saved:', error)
      item.finish('interrupted')
    }
  })
}
