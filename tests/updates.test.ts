import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { fileBytes } from '../service/files'
import { type Service, startService } from '../service/server'
import { type App, launch } from './app'
import { minimize } from './page-stores'

const SIZE = 50 * 1024 * 1024
const NAME = `setup-${process.pid}.exe`
const installer = join(tmpdir(), NAME)

let service: Service
let app: App
let page: Page
/** Stands for the system's folder, whose tool knows the signatures: here it reads them from a file. */
const system = mkdtempSync(join(tmpdir(), 'system-root-'))

beforeAll(async () => {
  service = await startService({ port: 0 })
  const tools = join(system, 'System32/WindowsPowerShell/v1.0')
  mkdirSync(tools, { recursive: true })
  const check =
    '[ -f "$INSTALLER_PATH" ] && [ "$INSTALLER_PUBLISHER" = "$(cat "$SystemRoot/signer")" ]'
  writeFileSync(join(tools, 'powershell.exe'), `#!/bin/sh\n${check}\n`)
  chmodSync(join(tools, 'powershell.exe'), 0o755)
})
beforeEach(() => signedBy('Somebody else'))
afterEach(() => app?.close())
afterAll(async () => {
  await service.close()
  rmSync(system, { recursive: true })
  rmSync(installer, { force: true })
})

const signedBy = (signer: string) => writeFileSync(join(system, 'signer'), signer)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const file = (query = '') => `/files/bytes/${SIZE}/${NAME}${query}`
const redirect = (to: string) => `/files/redirect/2/${NAME}?to=${encodeURIComponent(to)}`

function offer(update: '1' | '2', path: string) {
  service.control.business.offerUpdate({
    update,
    latestVersion: '1.2.0',
    latestVersionUrl: service.origin + path,
    latestVersionInfoMap: { zh_CN: '更快', en: 'First line\n<b>Second line</b>' },
  })
}

async function open() {
  app = await launch({ service, env: { SystemRoot: system } })
  page = await app.window('main')
  await page.getByText('New version found').waitFor()
}

it('downloads an update, also right after a cancel, and installs it only with the right signature', async () => {
  offer('1', redirect(file('?rate=8000000')))
  await open()
  await page.getByText('<b>Second line</b>').waitFor()
  const [check] = service.control.requests('/business/v1/version/check')
  expect(check?.data).toEqual({ version: expect.any(String), platform: 'windows' })

  await button('Update Now').click()
  await page.getByText('/ 50 MB').waitFor()
  await button('Cancel Download').click()
  await button('Update Now').click()
  await button('Install Now').waitFor()
  expect(readFileSync(installer).equals(fileBytes(NAME, 0, SIZE))).toBe(true)

  await button('Install Now').click()
  await page.getByText('Installation Failed').waitFor()
  expect((await app.shell.opened()).paths).toEqual([])

  signedBy('Local publisher')
  await button('Retry').click()
  await button('Install Now').click()
  await expect.poll(async () => (await app.shell.opened()).paths).toEqual([installer])
  expect(await app.exited).toBe(0)
  expect(existsSync(installer)).toBe(true)
})

it('goes on downloading while the dialog is closed, and ends with the application', async () => {
  offer('1', file('?rate=1000000'))
  await open()
  await button('Update Now').click()
  await page.getByText('/ 50 MB').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })

  await page.reload()
  await button('More').click()
  await page.getByRole('menuitem', { name: 'Version Info' }).click()
  await page.getByText('/ 50 MB').waitFor()
  await app.shell.quit()
  expect(await app.exited).toBe(0)
  expect(existsSync(installer)).toBe(false)
})

it('leaves no way round a forced update but to minimise the window', async () => {
  offer('2', file('?cut=1000000'))
  await open()
  for (const step of ['Update Now', 'Retry', 'Retry']) {
    await page.keyboard.press('Escape')
    await page.mouse.click(400, 620)
    await expect(button('Cancel').count()).resolves.toBe(0)
    await button(step).click()
    await page.getByRole('heading', { name: 'Download Failed' }).waitFor()
  }
  expect(existsSync(installer)).toBe(false)

  offer('2', file('?rate=1000000'))
  await page.reload()
  await button('Update Now').click()
  await page.getByText('/ 50 MB').waitFor()
  await page.reload()
  await page.getByText('/ 50 MB').waitFor()

  minimize(page)
  await expect.poll(async () => (await app.shell.windows())[0]?.minimized).toBe(true)
})

it.each([
  ['another host', redirect('https://127.0.0.1/setup.exe')],
  ['a missing file', '/files/none/setup.exe'],
])(
  'stays open when the update leads to %s, and forgets the failure on a cancel',
  async (_, path) => {
    offer('1', path)
    await open()
    await button('Update Now').click()
    await page.getByRole('heading', { name: 'Download Failed' }).waitFor()
    await button('Cancel').click()
    await page.getByRole('dialog').waitFor({ state: 'hidden' })

    service.control.business.offerUpdate()
    await button('More').click()
    await page.getByRole('menuitem', { name: 'Version Info' }).click()
    await button('Check for Updates').click()
    await page.getByText("You're up to date").waitFor()
  },
)
