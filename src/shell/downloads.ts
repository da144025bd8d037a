import { existsSync } from 'node:fs'
import { basename, join, parse } from 'node:path'
import { app, type DownloadItem, session } from 'electron'
import { openInBrowser } from './external-links'

/** Files that running downloads are about to write. */
const taken = new Set<string>()

/** A path in the folder that no other file has, numbered like "report (1).pdf" where needed. */
export function freePath(folder: string, fileName: string, isTaken: (path: string) => boolean) {
  const { name, ext } = parse(basename(fileName) || 'download')
  let path = join(folder, name + ext)
  for (let number = 1; isTaken(path); number++) path = join(folder, `${name} (${number})${ext}`)
  return path
}

/** A page of the web that a link leads to; what the application's own pages make is a file. */
function isWebPage(item: DownloadItem) {
  if (!item.getURL().startsWith('http')) return false
  return item.getMimeType() === 'text/html' && !/^attachment/i.test(item.getContentDisposition())
}

/** What a page downloads lands in the user's Downloads folder without a question. */
export function saveDownloads() {
  session.defaultSession.on('will-download', (event, item) => {
    if (isWebPage(item)) {
      event.preventDefault()
      openInBrowser(item.getURL())
      return
    }
    const path = freePath(
      app.getPath('downloads'),
      item.getFilename(),
      path => taken.has(path) || existsSync(path),
    )
    taken.add(path)
    item.setSavePath(path)
    item.once('done', (_, state) => {
      taken.delete(path)
      if (state === 'completed') console.log('Download successfully')
      else console.error(`Download failed: ${state}`)
    })
  })
}
