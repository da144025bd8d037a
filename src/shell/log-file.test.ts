import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { logFolder, removeOldLogs } from './log-file'

const userData = mkdtempSync(join(tmpdir(), 'logs-'))
vi.mock('electron', () => ({ app: { getPath: () => userData } }))

it('keeps the logs of a month', async () => {
  onTestFinished(() => rmSync(userData, { recursive: true }))
  const folder = logFolder('ta-zu-logs')
  for (const days of [0, 29, 31, 400]) {
    const path = join(folder, `${days}.log`)
    writeFileSync(path, '')
    const time = Date.now() / 1000 - days * 24 * 3600
    utimesSync(path, time, time)
  }
  await removeOldLogs()
  expect(readdirSync(folder)).toEqual(['0.log', '29.log'])
})
