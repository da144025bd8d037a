import fs, { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { JsonFile } from './json-file'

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
  text => {
    writeFileSync(join(folder, 'settings.json'), text)
    const file = create()
    expect(file.read()).toEqual({ size: 1, note: '' })
  },
)

it('is written and deleted at once, and leaves nothing else behind', () => {
  const file = create()
  void file.write({ size: 5, note: 'a longer note' })
  void file.write({ size: 8, note: 'last' })
  expect(content()).toBe('{\n  "size": 8,\n  "note": "last"\n}')
  expect(readdirSync(folder)).toEqual(['settings.json'])
  void file.remove()
  expect(readdirSync(folder)).toEqual([])
})

it('reports a failed write, keeps the old record and writes again later', async () => {
  const file = create()
  await file.write({ size: 5, note: 'old' })
  await mkdir(join(folder, 'settings.json.tmp'))
  await expect(file.write({ size: 6, note: 'new' })).rejects.toThrow()
  expect(file.read()).toEqual({ size: 5, note: 'old' })
  await rm(join(folder, 'settings.json.tmp'), { recursive: true, force: true })
  await file.write({ size: 7, note: 'newer' })
  expect(file.read().size).toBe(7)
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
