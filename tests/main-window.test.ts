import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, describe, expect, it } from 'vitest'
import { chooseHost } from '../scripts/set-up.mjs'
import { type App, launch } from './app'
import { minimize, signIn, startTask, store } from './page-stores'

/** Elsewhere the application that has come back is out of a test's reach. */
const inHost = chooseHost() === 'chromium'

let app: App
afterEach(() => app?.close())

async function open() {
  app = await launch()
  const page = await app.window('main')
  await page.getByRole('button', { name: 'Text', exact: true }).waitFor()
  return page
}

const path = (page: Page) => new URL(page.url()).hash.slice(1)
const go = (page: Page, path: string) =>
  page.evaluate(path => {
    location.hash = path
  }, path)

describe('the pages', () => {
  it('that need a login send signed-out users back, and say why', async () => {
    const page = await open()
    await go(page, '/doc-translate')
    await expect.poll(() => path(page)).toBe('/doc-translate')

    await go(page, '/data-center')
    await page.getByText('Log in first').waitFor()
    expect(path(page)).toBe('/text-translate')

    for (const left of ['/data-center', '/terminology-database']) {
      await signIn(app, page, '13800000001')
      await expect.poll(() => page.locator('.el-message').count()).toBe(0)
      app.service.accounts.resendAfter(0)
      app.service.accounts.expire('13800000001')
      await go(page, left)
      await page.getByText('Login information expired').waitFor()
      await expect.poll(() => path(page)).toBe('/text-translate')
    }
  })

  it('that need a login are left also when it runs out while they open', async () => {
    const page = await open()
    await signIn(app, page, '13800000001')
    const user = await store<{ expire(): void }>(page, 'userLogin')
    await page.route(/SimultaneousInterpretationPage.*js/, async route => {
      await user.evaluate(user => user.expire())
      await route.fallback()
    })
    await go(page, '/simultaneous-interpretation')
    await expect.poll(() => path(page)).toBe('/text-translate')
  })

  it('that enterprises may not use are refused to their members', async () => {
    const page = await open()
    await signIn(app, page, '13800000003')
    await go(page, '/data-center')
    await expect.poll(() => path(page)).toBe('/data-center')

    await go(page, '/ta-zu')
    await page.getByText('Tazu is unavailable for enterprise accounts').waitFor()
    expect(path(page)).toBe('/text-translate')
    expect(await page.getByRole('button', { name: 'Tazu' }).count()).toBe(0)
  })

  it('are left when the user signs in with an account that may not use them', async () => {
    const page = await open()
    await go(page, '/ta-zu')
    await expect.poll(() => path(page)).toBe('/ta-zu')
    await signIn(app, page, '13800000003')
    await expect.poll(() => path(page)).toBe('/text-translate')
  })
})

it('ends live work with the session that expires, and asks no more whether something else may take its place', async () => {
  const page = await open()
  await signIn(app, page, '13800000001')
  await startTask(page)
  await go(page, '/simultaneous-interpretation')
  await page.getByRole('button', { name: 'Start' }).click()
  await page.getByRole('dialog').waitFor()
  app.service.accounts.expire('13800000001')
  const stopped = page.waitForEvent('console', message =>
    message.text().startsWith('stopped: fatalError'),
  )
  const user = await store<{ fetchEnterpriseInfoReal(): Promise<unknown> }>(page, 'userLogin')
  await user.evaluate(user => user.fetchEnterpriseInfoReal())
  await stopped
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
})

it('keeps the buttons of the window in reach under a dialog, which stays', async () => {
  const page = await open()
  await page.getByRole('button', { name: 'Log in/Register' }).click()
  await page.getByRole('dialog').waitFor()
  await page.getByTitle('Maximize').click()
  await page.getByTitle('Restore').waitFor()
  expect(await page.getByRole('dialog').isVisible()).toBe(true)
})

describe('closing', () => {
  it('asks first while a task is live, and stops it only when the user agrees', async () => {
    const page = await open()
    await startTask(page)

    await page.getByTitle('Close').click()
    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    await page.getByRole('dialog').waitFor({ state: 'hidden' })

    await page.getByTitle('Close').click()
    const stopped = page.waitForEvent('console', message =>
      message.text().startsWith('stopped: appExit'),
    )
    await page.getByRole('button', { name: 'Confirm Close' }).click()
    await stopped
    expect(await app.exited).toBe(0)
  })

  it('asks where the user sees it, also when a minimised window is closed', async () => {
    const page = await open()
    await startTask(page)
    minimize(page)
    const isMinimized = async () => (await app.shell.windows())[0]!.minimized
    await expect.poll(isMinimized).toBe(true)
    await app.shell.close('main')
    await page.getByRole('button', { name: 'Confirm Close' }).waitFor()
    await expect.poll(isMinimized).toBe(false)
  })

  it('does not wait for ever for a task that hangs', async () => {
    const page = await open()
    await startTask(page, { hangs: true })
    await page.clock.install()
    await app.shell.quit()
    await page.getByRole('button', { name: 'Confirm Close' }).click()
    await page.clock.fastForward(12_000)
    expect(await app.exited).toBe(0)
  })

  it.runIf(inHost)('says so, and comes back when it was started again meanwhile', async () => {
    const page = await open()
    await startTask(page, { hangs: true })
    await page.clock.install()
    await page.getByTitle('Close').click()
    await page.getByRole('button', { name: 'Confirm Close' }).click()
    await page.getByText('Closing…').waitFor()
    await expect(launch({ userData: app.userData, service: false })).rejects.toThrow()
    await page.clock.fastForward(12_000)
    expect(await app.exited).toBe(0)
    const lock = join(app.userData, 'instance.lock')
    const pageStarts = () => app.service.requests('/business/v1/langName').length
    await expect.poll(pageStarts).toBe(2)
    process.kill(Number(readFileSync(lock, 'utf8')))
    await expect.poll(() => existsSync(lock)).toBe(false)
  })

  it('leaves a question about a term unanswered', async () => {
    const page = await open()
    await signIn(app, page, '13800000001')
    const { userid } = app.service.accounts.signIn('13800000001')
    const { baseId } = app.service.termbases.add(userid, 'Numbers', [['一', 'one']])
    await go(page, `/terminology-database?tab=detail&id=${baseId}`)
    await page.getByRole('button', { name: 'Add Term Pair' }).click()
    await page.keyboard.type('一')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Replace' }).waitFor()
    await page.clock.install()
    await page.getByTitle('Close').click()
    expect(await app.exited).toBe(0)
  })
})

it('folds the side bar when its edge is dragged more than 30 pixels', async () => {
  const page = await open()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const bar = page.getByRole('complementary').first()
  const width = async () => (await bar.boundingBox())?.width

  for (const [distance, expected] of [
    [-30, 200],
    [-31, 74],
    [30, 74],
    [31, 200],
  ] as const) {
    const edge = (await width())! - 1
    await page.mouse.move(edge, 300)
    await page.mouse.down()
    await page.mouse.move(edge + distance, 320)
    await page.mouse.up()
    expect(await width()).toBe(expected)
  }
})
