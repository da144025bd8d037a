import { existsSync } from 'node:fs'
import { mkdir, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { app, BrowserWindow, type DownloadItem, session, type WebContents } from 'electron'
import { fittingName } from '@/common/file-name'
import { openInBrowser } from './external-links'
import { until } from './waiting'
import { dropGrowing, finishGrowing, growing, writeWhole } from './whole-file'
import { sendTo } from './windows'

/** Files that are on their way to the disk, with what breaks off their download. */
const taken = new Map<string, () => void>()

/** A path in the folder that no other file has, numbered like "report (1).pdf" where needed. */
export function freePath(folder: string, fileName: string, isTaken: (path: string) => boolean) {
  const { name, ext } = parse(fittingName(fileName))
  let path = join(folder, name + ext)
  for (let number = 1; isTaken(path); number++) path = join(folder, `${name} (${number})${ext}`)
  return path
}

/** Holds a path for a file until it is written. */
function takePath(fileName: string, cancel = () => {}) {
  const isTaken = (path: string) => taken.has(path) || existsSync(path)
  const path = freePath(app.getPath('downloads'), fileName, isTaken)
  taken.set(path, cancel)
  return path
}

/** Writes what a page has made or fetched into the Downloads folder; fails when it can't. */
export async function saveFile({ fileName, content }: { fileName: string; content: Uint8Array }) {
  const path = takePath(fileName)
  try {
    await mkdir(app.getPath('downloads'), { recursive: true })
    await writeWhole(path, content)
    console.log('Download successfully')
  } finally {
    taken.delete(path)
  }
}

/** A page of the web that a link leads to; what the application's own pages make is a file. */
function isWebPage(item: DownloadItem) {
  if (!item.getURL().startsWith('http')) return false
  return item.getMimeType() === 'text/html' && !/^attachment/i.test(item.getContentDisposition())
}

/** What a page downloads lands in the user's Downloads folder without a question. */
export function saveDownloads() {
  session.defaultSession.on('will-download', (event, item, contents) => {
    if (isWebPage(item)) {
      event.preventDefault()
      openInBrowser(item.getURL())
      return
    }
    const path = takePath(item.getFilename(), () => item.cancel())
    item.setSavePath(growing(path))
    const announced = item.getTotalBytes()
    const keep = async () => {
      // A file that was cut off counts as interrupted only where its server has named its version.
      const { size } = await stat(growing(path))
      if (size < announced) throw new Error(`Only ${size} of ${announced} bytes have come`)
      await finishGrowing(path)
    }
    const finish = async (state: string) => {
      const failure = state === 'completed' ? await keep().catch(String) : state
      if (failure) await dropGrowing(path)
      taken.delete(path)
      if (!failure) return console.log('Download successfully')
      console.error(`Download failed: ${failure}`)
      tellFailure(contents)
    }
    // A server that was never reached ends a download before anybody can listen.
    if (item.getState() === 'interrupted') return finish('interrupted')
    item.once('done', (_, state) => finish(state))
    // Cut off on the way, it would wait for somebody to resume it.
    item.on('updated', (_, state) => state === 'interrupted' && item.cancel())
  })
}

/** What is still being downloaded when the application ends is broken off, and leaves nothing. */
export async function endDownloads() {
  for (const cancel of taken.values()) cancel()
  await until(() => taken.size === 0)
}

function tellFailure(contents: WebContents | undefined) {
  if (!contents || contents.isDestroyed()) return
  sendTo(BrowserWindow.fromWebContents(contents), 'app.onDownloadFailed')
}
