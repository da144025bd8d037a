import { rm } from 'node:fs/promises'
import { BrowserWindow, type DownloadItem, session, type WebContents } from 'electron'
import { openInBrowser } from './external-links'
import { until } from './waiting'
import { sendTo } from './windows'

const running = new Set<DownloadItem>()

/** A page of the web that a link leads to; what the application's own pages make is a file. */
function isWebPage(item: DownloadItem) {
  if (!item.getURL().startsWith('http')) return false
  return item.getMimeType() === 'text/html' && !/^attachment/i.test(item.getContentDisposition())
}

/** The system asks where a file goes, and saves it. One that was cut off doesn't stay. */
export function followDownloads() {
  session.defaultSession.on('will-download', (event, item, contents) => {
    if (isWebPage(item)) {
      event.preventDefault()
      openInBrowser(item.getURL())
      return
    }
    // Without an answer it has no type: nobody is asked where nothing goes.
    if (item.getURL().startsWith('http') && !item.getMimeType()) {
      event.preventDefault()
      report('interrupted', contents)
      return
    }
    // The dialog would show the address instead.
    item.setSaveDialogOptions({ title: item.getFilename() })
    running.add(item)
    const announced = item.getTotalBytes()
    let isCutOff = false
    item.on('updated', (_, state) => {
      if (state !== 'interrupted') return
      isCutOff = true
      // It would wait for somebody to resume it.
      item.cancel()
    })
    item.once('done', async (_, state) => {
      running.delete(item)
      // It counts as interrupted only where its server has named its version.
      if (state === 'completed' && item.getReceivedBytes() < announced) {
        isCutOff = true
        await rm(item.getSavePath(), { force: true }).catch(console.error)
      }
      report(isCutOff ? 'interrupted' : state, contents)
    })
  })
}

function report(state: 'completed' | 'cancelled' | 'interrupted', contents?: WebContents) {
  if (state === 'completed') return console.log('Download successfully')
  console.error(`Download failed: ${state}`)
  // Whoever has cancelled it knows.
  if (state === 'cancelled' || !contents || contents.isDestroyed()) return
  sendTo(BrowserWindow.fromWebContents(contents), 'app.onDownloadFailed')
}

/** What is still being downloaded when the application ends is broken off, and leaves nothing. */
export async function endDownloads() {
  for (const item of running) item.cancel()
  await until(() => running.size === 0)
}
