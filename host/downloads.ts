import { createWriteStream, existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { basename, join, parse } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { DownloadItem, SaveDialogOptions } from 'electron'
import { toShell } from './addresses'
import { app } from './app'
import type { Chromium } from './chromium'
import { dialog } from './dialog'
import { HostEvent } from './event'
import { emitterOf } from './not-offered'
import { defaultSession } from './session'
import { underTest } from './test-record'
import { HostWebContents } from './web-contents'

type State = 'completed' | 'cancelled' | 'interrupted'

interface Description {
  url: string
  filename: string
  mimeType: string
  disposition: string
  /** 0 where nobody has announced it. */
  size?: number
  cancel(): void
}

/** A file on its way to the disk. */
class HostDownloadItem extends emitterOf('DownloadItem') {
  readonly #description: Description
  #savePath = ''
  #dialogOptions: SaveDialogOptions = {}

  constructor(description: Description) {
    super()
    this.#description = description
  }

  getURL() {
    return toShell(this.#description.url)
  }

  getFilename() {
    return this.#description.filename
  }

  getMimeType() {
    return this.#description.mimeType
  }

  getContentDisposition() {
    return this.#description.disposition
  }

  getTotalBytes() {
    return this.#description.size ?? 0
  }

  getReceivedBytes() {
    return statSync(this.#savePath).size
  }

  getSavePath() {
    return this.#savePath
  }

  setSavePath(path: string) {
    this.#savePath = path
  }

  setSaveDialogOptions(options: SaveDialogOptions) {
    this.#dialogOptions = options
  }

  /**
   * Electron asks the user where the application names no path. Tests, and desktops without a dialog
   * program, have nobody to ask.
   */
  async choosePath() {
    if (this.#savePath) return true
    const defaultPath = freePath(this.getFilename())
    const unasked = { canceled: false, filePath: defaultPath }
    const options = { ...this.#dialogOptions, defaultPath }
    const answer = underTest ? unasked : await dialog.showSaveDialog(options).catch(() => unasked)
    this.#savePath = answer.filePath
    return !answer.canceled
  }

  cancel() {
    this.#description.cancel()
  }

  finish(state: State) {
    this.emit('done', new HostEvent(), state)
  }
}

/** In the Downloads folder, numbered like "report (1).pdf" where another file has the name. */
function freePath(fileName: string) {
  const { name, ext } = parse(fileName)
  let path = join(app.getPath('downloads'), fileName)
  for (let number = 1; existsSync(path); number++) {
    path = join(app.getPath('downloads'), `${name} (${number})${ext}`)
  }
  return path
}

type Offered = Exclude<keyof HostDownloadItem & keyof DownloadItem, keyof NodeJS.EventEmitter>
type Matches = HostDownloadItem extends Pick<DownloadItem, Offered> ? true : never
true satisfies Matches

/** Tells the application; gives nothing when it doesn't want the file. */
function announce(description: Description, contents: HostWebContents | undefined) {
  const item = new HostDownloadItem(description)
  const event = new HostEvent()
  defaultSession.emit('will-download', event, item, contents)
  if (!event.defaultPrevented) return item
  description.cancel()
  return undefined
}

/** Downloads that the browser itself begins. */
export function watchDownloads({ connection: { browser } }: Chromium) {
  const items = new Map<string, HostDownloadItem>()
  // The browser writes under a name of its own; the file gets its real one when it is whole.
  const folder = join(app.getPath('userData'), 'downloads')
  browser.post('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })

  browser.on('Browser.downloadWillBegin', ({ guid, url, suggestedFilename, frameId }) => {
    const description = {
      url,
      filename: suggestedFilename,
      mimeType: 'application/octet-stream',
      disposition: 'attachment',
      cancel: () => browser.post('Browser.cancelDownload', { guid }),
    }
    const item = announce(description, HostWebContents.fromTarget(frameId))
    if (item) items.set(guid, item)
  })

  browser.on('Browser.downloadProgress', async ({ guid, state }) => {
    const item = items.get(guid)
    if (!item || state === 'inProgress') return
    items.delete(guid)
    const file = join(folder, guid)
    const isWanted = state === 'completed' && (await item.choosePath())
    if (!isWanted) rmSync(file, { force: true })
    item.finish(isWanted ? keep(file, item.getSavePath()) : 'cancelled')
  })
}

function keep(file: string, path: string): State {
  try {
    mkdirSync(join(path, '..'), { recursive: true })
    renameSync(file, path)
    return 'completed'
  } catch (error) {
    console.error('A download could not be saved:', error)
    return 'interrupted'
  }
}

/** A download that the application asks for by address. */
export async function download(url: string, contents: HostWebContents) {
  const abort = new AbortController()
  let item: HostDownloadItem | undefined
  try {
    const response = await fetch(url, { signal: abort.signal })
    const disposition = response.headers.get('content-disposition') ?? ''
    item = announce(
      {
        url: response.url,
        filename: fileName(disposition, response.url),
        mimeType: response.headers.get('content-type')?.split(';')[0] ?? 'application/octet-stream',
        disposition,
        size: Number(response.headers.get('content-length')),
        cancel: () => abort.abort(),
      },
      contents,
    )
    if (!item || !response.body) return
    if (!response.ok) throw new Error(`status ${response.status}`)
    if (!(await item.choosePath())) return item.cancel()
    mkdirSync(join(item.getSavePath(), '..'), { recursive: true })
    await pipeline(Readable.fromWeb(response.body as never), createWriteStream(item.getSavePath()))
    item.finish('completed')
  } catch (error) {
    if (!abort.signal.aborted) console.error(`Download of ${url} failed:`, error)
    if (!item) {
      const description = { url, filename: fileName('', url), mimeType: '', disposition: '' }
      announce({ ...description, cancel: () => {} }, contents)
    }
    if (item && existsSync(item.getSavePath())) rmSync(item.getSavePath())
    item?.finish(abort.signal.aborted ? 'cancelled' : 'interrupted')
  }
}

function fileName(disposition: string, url: string) {
  const [, encoded] = /filename\*=UTF-8''([^;]+)/i.exec(disposition) ?? []
  const [, plain] = /filename="?([^";]+)/i.exec(disposition) ?? []
  const name = encoded ? decodeURIComponent(encoded) : plain
  // Like Chromium, which takes no part of such a name for a folder.
  if (name) return name.replaceAll(/[\\/:*?"<>|]/g, '_')
  return basename(decodeURIComponent(new URL(url).pathname)) || 'download'
}
