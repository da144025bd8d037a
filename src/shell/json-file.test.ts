import fs, { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { finishJsonFiles, JsonFile } from './json-file'

let folder: string
vi.mock('electron', () => ({ app: { getPath: () => folder } }))

interface Settings {
  size: number
  note: string
}

const create = () =>
  new JsonFile<Settings>('settings.json', ({ size, note }) => ({
    size: typeof size === 'number' ? size : 1,
    note: typeof note === 'string' ? note : '',
  }))
const content = () => readFileSync(join(folder, 'settings.json'), 'utf8')

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'json-file-'))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

it.each(['', '{"size": 2', '[3]', 'null', '"text"', '{"size": "2"}'])(
  'yields the defaults when the file holds %j',
  async text => {
    writeFileSync(join(folder, 'settings.json'), text)
    const file = create()
    expect(await file.read()).toEqual({ size: 1, note: '' })
    expect(file.readSync()).toEqual({ size: 1, note: '' })
  },
)

it('keeps the last of many overlapping writes whole, and leaves nothing else behind', async () => {
  const file = create()
  const writes = Array.from({ length: 30 }, (_, size) =>
    file.write({ size, note: 'x'.repeat((30 - size) * 5000) }),
  )
  expect(file.readSync().size).toBe(29)
  await Promise.all(writes)
  expect(JSON.parse(content())).toEqual({ size: 29, note: 'x'.repeat(5000) })
  expect(content()).toMatch(/^\{\n {2}"size": 29,\n/)
  expect(readdirSync(folder)).toEqual(['settings.json'])
})

it('reports a failed write, keeps the old record and writes again later', async () => {
  const file = create()
  await file.write({ size: 5, note: 'old' })
  await mkdir(join(folder, 'settings.json.tmp'))
  await expect(file.write({ size: 6, note: 'new' })).rejects.toThrow()
  expect(await file.read()).toEqual({ size: 5, note: 'old' })
  await rm(join(folder, 'settings.json.tmp'), { recursive: true, force: true })
  await file.write({ size: 7, note: 'newer' })
  expect((await file.read()).size).toBe(7)
})

it('ends the process with the last text, however far earlier writes have come', async () => {
  for (let delay = 0; delay < 40; delay++) {
    const file = create()
    const older = file.write({ size: 1, note: 'older' })
    const end = performance.now() + delay / 10
    while (performance.now() < end) await new Promise(setImmediate)
    const last = file.write({ size: 8, note: 'last' })
    finishJsonFiles()
    expect(JSON.parse(content()).size).toBe(8)
    await older
    expect(JSON.parse(content()).size).toBe(8)
    await last
  }
})

it('deletes at the end of the process what was to be deleted', async () => {
  const file = create()
  await file.write({ size: 8, note: '' })
  const steps = [file.write({ size: 9, note: '' }), file.remove()]
  expect(await file.read()).toEqual({ size: 1, note: '' })
  finishJsonFiles()
  expect(readdirSync(folder)).not.toContain('settings.json')
  await Promise.all(steps)
  expect(readdirSync(folder)).toEqual([])
})

it('waits a moment for another program that holds the file', async () => {
  const file = create()
  const rename = vi.spyOn(fs, 'renameSync')
  for (let attempt = 0; attempt < 2; attempt++) {
    rename.mockImplementationOnce(() => {
      throw Object.assign(new Error('held'), { code: 'EPERM' })
    })
  }
  await file.write({ size: 3, note: '' })
  expect(JSON.parse(content()).size).toBe(3)
})
