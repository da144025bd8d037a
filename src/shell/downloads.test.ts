import { EventEmitter } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import * as files from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { app, session } from 'electron'
import { afterEach, beforeEach, describe, expect, it, type Mock, vi } from 'vitest'
import { endDownloads, saveDownloads, saveFile } from './downloads'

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
  const { open } = await vi.importActual<typeof files>('node:fs/promises')
  vi.mocked(files.open).mockImplementationOnce(async (path, flags) => {
    const file = await open(path, flags)
    vi.spyOn(file, 'writeFile').mockImplementation(async () => {
      await file.write('half')
      throw new Error('ENOSPC')
    })
    return file
  })
  const file = { fileName: 'report.pdf', content: Uint8Array.of(1) }
  await expect(saveFile(file)).rejects.toThrow('ENOSPC')
  expect(readdirSync(folder)).toEqual([])
})

describe('a download', () => {
  let item: EventEmitter & { cancel: Mock }
  const saved = () => readdirSync(folder)
  const begin = () =>
    session.defaultSession.emit('will-download', {} as never, item as never, undefined as never)
  let announced: number

  beforeEach(() => {
    mkdirSync(folder, { recursive: true })
    announced = 4
    item = Object.assign(new EventEmitter(), {
      getURL: () => 'https://localhost/report.pdf',
      getMimeType: () => 'application/pdf',
      getFilename: () => 'report.pdf',
      getState: () => 'progressing',
      getTotalBytes: () => announced,
      setSavePath: (path: string) => writeFileSync(path, 'half'),
      cancel: vi.fn(() => item.emit('done', {}, 'cancelled')),
    })
    session.defaultSession.removeAllListeners()
    saveDownloads()
    begin()
  })

  it('gets its name when it is whole', async () => {
    expect(saved()).not.toContain('report.pdf')
    item.emit('done', {}, 'completed')
    await vi.waitFor(() => expect(saved()).toEqual(['report.pdf']))
  })

  it('leaves nothing when it was cut off and the browser takes it for whole', async () => {
    item.emit('done', {}, 'cancelled')
    announced = 8
    begin()
    item.emit('done', {}, 'completed')
    await vi.waitFor(() => expect(saved()).toEqual([]))
  })

  it('ends, and leaves nothing, when it was cut off and waits to be resumed', async () => {
    item.emit('updated', {}, 'progressing')
    expect(item.cancel).not.toHaveBeenCalled()
    item.emit('updated', {}, 'interrupted')
    await vi.waitFor(() => expect(saved()).toEqual([]))
  })

  it('ends, and leaves nothing, with the application', async () => {
    await endDownloads()
    expect(saved()).toEqual([])
  })
})
