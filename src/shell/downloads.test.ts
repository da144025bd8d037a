import { EventEmitter } from 'node:events'
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import * as files from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, session } from 'electron'
import { afterEach, expect, it, vi } from 'vitest'
import { saveDownloads, saveFile } from './downloads'

vi.mock('node:fs/promises', { spy: true })
vi.mock('electron', async () => {
  const { EventEmitter } = await import('node:events')
  return {
    app: { getPath: vi.fn() },
    BrowserWindow: {},
    session: { defaultSession: new EventEmitter() },
  }
})

const folder = mkdtempSync(join(tmpdir(), 'downloads-'))
vi.mocked(app.getPath).mockReturnValue(folder)
afterEach(() => rmSync(folder, { recursive: true, force: true }))

it('leaves no part of a file for which the disk has no room', async () => {
  const { writeFile } = await vi.importActual<typeof files>('node:fs/promises')
  vi.mocked(files.writeFile).mockImplementationOnce(async path => {
    await writeFile(path as string, 'half')
    throw new Error('ENOSPC')
  })
  const file = { fileName: 'report.pdf', content: Uint8Array.of(1) }
  await expect(saveFile(file)).rejects.toThrow('ENOSPC')
  expect(readdirSync(folder)).toEqual([])
})

it('ends a download that was cut off and waits to be resumed', () => {
  const item = Object.assign(new EventEmitter(), {
    getURL: () => 'https://localhost/report.pdf',
    getMimeType: () => 'application/pdf',
    getFilename: () => 'report.pdf',
    getState: () => 'progressing',
    setSavePath: vi.fn(),
    cancel: vi.fn(),
  })
  saveDownloads()
  session.defaultSession.emit('will-download', {} as never, item as never, undefined as never)
  item.emit('updated', {}, 'progressing')
  expect(item.cancel).not.toHaveBeenCalled()
  item.emit('updated', {}, 'interrupted')
  expect(item.cancel).toHaveBeenCalled()
})
