/*
 * Plays the browser's side of a download to check which files stay, which are removed and when the
 * page is told. Before each test a four-byte file is written and a fake item is announced through
 * the session's `will-download` event, for which `followDownloads` was called once. The tests then
 * emit the item's own events or end all downloads, and look at the disk and at `sendTo`.
 */
import { EventEmitter } from 'node:events'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { session, type WebContents } from 'electron'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { endDownloads, followDownloads } from './downloads'
import { sendTo } from './windows'

vi.mock('./windows', () => ({ sendTo: vi.fn() }))
vi.mock('electron', async () => {
  // The factory is hoisted above the file's own imports, so it fetches `EventEmitter` itself.
  const { EventEmitter } = await import('node:events')
  return {
    BrowserWindow: { fromWebContents: vi.fn() },
    session: { defaultSession: new EventEmitter() },
  }
})

const folder = mkdtempSync(join(tmpdir(), 'downloads-'))
const path = join(folder, 'report.pdf')
afterAll(() => rmSync(folder, { recursive: true, force: true }))

class Item extends EventEmitter {
  received = 4
  getURL = () => 'https://localhost/report.pdf'
  getMimeType = () => 'application/pdf'
  getFilename = () => 'report.pdf'
  getTotalBytes = () => 4
  getReceivedBytes = () => this.received
  getSavePath = () => path
  setSaveDialogOptions = vi.fn()

  /** The browser takes away what it has saved so far. */
  cancel() {
    // Without `force` this throws if the file is already gone, so a second cancel would throw.
    rmSync(path)
    this.emit('done', {}, 'cancelled')
  }
}
let item: Item

followDownloads()
beforeEach(() => {
  vi.mocked(sendTo).mockClear()
  writeFileSync(path, 'half')
  item = new Item()
  const contents = { isDestroyed: () => false } as WebContents
  session.defaultSession.emit('will-download', {} as never, item as never, contents)
})

it('leaves a whole file where the user wanted it', () => {
  expect(item.setSaveDialogOptions).toHaveBeenCalledWith({ title: 'report.pdf' })
  item.emit('done', {}, 'completed')
  expect(existsSync(path)).toBe(true)
  expect(sendTo).not.toHaveBeenCalled()
})

it.each([
  ['the browser takes for whole', () => item.emit('done', {}, 'completed')],
  ['waits to be resumed', () => item.emit('updated', {}, 'interrupted')],
])('removes a file that was cut off and %s, and tells its page', async (_, end) => {
  // Three of four bytes: even an item reported as `completed` then counts as cut off.
  item.received = 3
  end()
  // The message may come after the event has been handled, hence the wait; `undefined` is the
  // window, as the stubbed `fromWebContents` returns nothing.
  await vi.waitFor(() => expect(sendTo).toHaveBeenCalledWith(undefined, 'app.onDownloadFailed'))
  expect(existsSync(path)).toBe(false)
})

it('cancels without a word what still runs when the application ends', async () => {
  await endDownloads()
  expect(existsSync(path)).toBe(false)
  expect(sendTo).not.toHaveBeenCalled()
})
