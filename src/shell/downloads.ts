import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { app, BrowserWindow, type DownloadItem, session, type WebContents } from 'electron'
import { fittingName } from '@/common/file-name'
import { openInBrowser } from './external-links'
import { sendTo } from './windows'

/** Files that running downloads are about to write. */
const taken = new Set<string>()

/** A path in the folder that no other file has, numbered like "report (1).pdf" where needed. */
export function freePath(folder: string, fileName: string, isTaken: (path: string) => boolean) {
  const { name, ext } = parse(fittingName(fileName))
  let path = join(folder, name + ext)
  for (let number = 1; isTaken(path); number++) path = join(folder, `${name} (${number})${ext}`)
  return path
}

/** Holds a path for a file until it is written. */
function takePath(fileName: string) {
  const isTaken = (path: string) => taken.has(path) || existsSync(path)
  const path = freePath(app.getPath('downloads'), fileName, isTaken)
  taken.add(path)
  return path
}

/** Writes what a page has made or fetched into the Downloads folder; fails when it can't. */
export async function saveFile({ fileName, content }: { fileName: string; content: Uint8Array }) {
  const path = takePath(fileName)
  try {
    await mkdir(app.getPath('downloads'), { recursive: true })
    await writeFile(path, content)
    console.log('Download successfully')
  } catch (error) {
    // A full disk has taken a part of it.
    await rm(path, { force: true }).catch(() => {})
    throw error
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
    const path = takePath(item.getFilename())
    item.setSavePath(path)
    const finish = (state: string) => {
      taken.delete(path)
      if (state === 'completed') return console.log('Download successfully')
      console.error(`Download failed: ${state}`)
      tellFailure(contents)
    }
    // A server that was never reached ends a download before anybody can listen.
    if (item.getState() === 'interrupted') return finish('interrupted')
    item.once('done', (_, state) => finish(state))
    // Cut off on the way, it would wait for somebody to resume it.
    item.on('updated', (_, state) => state === 'interrupted' && item.cancel())
  })
}

function tellFailure(contents: WebContents | undefined) {
  if (!contents || contents.isDestroyed()) return
  sendTo(BrowserWindow.fromWebContents(contents) ?? undefined, 'app.onDownloadFailed')
}
