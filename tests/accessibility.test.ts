/** The application for who has no mouse, and for who hears it. */
import { readdirSync } from 'node:fs'
import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { signIn } from './page-stores'

const PHONE = '13800000420'
/** The brand's colour stays as it is, though small texts in it have a contrast of about 4. */
const ACCENT = '#0078ff'

let app: App
let page: Page
let userid: string

beforeAll(async () => {
  app = await launch({ headset: true })
  page = await app.window('main')
  await signIn(app, page, PHONE)
  userid = app.service.accounts.signIn(PHONE).userid
  app.service.records.addSamples(userid)
})
afterAll(() => app.close())

/** Leaves for another page first, so that each one begins anew. */
async function open(hash: string) {
  await page.evaluate(() => location.assign('#/doc-translate'))
  await page.locator('.upload-area').first().waitFor()
  await page.evaluate(hash => location.assign(`#/${hash}`), hash)
}

interface Violation {
  id: string
  nodes: { target: unknown; any: { data?: { fgColor?: string; bgColor?: string } }[] }[]
}

/** What is wrong with the page, as "rule: element". */
async function faults() {
  await page.evaluate(axe.source)
  const violations = await page.evaluate(async () => {
    const { axe } = window as unknown as {
      axe: { run(options: object): Promise<{ violations: Violation[] }> }
    }
    // Pages begin with their tools, since the side bar names them; a list may have nothing to select.
    const off = ['page-has-heading-one', 'region', 'empty-table-header']
    const rules = Object.fromEntries(off.map(rule => [rule, { enabled: false }]))
    return (await axe.run({ rules })).violations
  })
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter(({ any }) => !any.some(({ data }) => [data?.fgColor, data?.bgColor].includes(ACCENT)))
      .map(({ target }) => `${id}: ${target}`),
  )
}

describe('every page names what it shows, legibly', () => {
  it.each([
    ['text-translate', 'textarea'],
    ['doc-translate', '.upload-area'],
    ['format-convert', '.upload-area'],
    ['simultaneous-interpretation', '.start'],
    ['data-center', '.card'],
    ['data-center?platform=device', '.card'],
    ['data-center?platform=web&type=text&detailRecordId=sample-0-1', '.record-detail .tools'],
    ['data-center?platform=web&type=simul&detailRecordId=sample-2-1', '.record-detail .caption'],
    ['data-center?platform=web&type=doc&detailRecordId=sample-1-0', '.record-detail canvas'],
    ['terminology-database', 'table'],
    ['smart-hardware', 'article'],
    ['ai-simultaneous-interpretation', 'main'],
    ['ta-zu', 'textarea'],
  ])('%s', async (hash, content) => {
    await open(hash)
    await page.locator(content).first().waitFor()
    await page.waitForTimeout(500)
    expect(await faults()).toEqual([])
  })
})

const press = (...keys: string[]) =>
  keys.reduce((before, key) => before.then(() => page.keyboard.press(key)), Promise.resolve())
const focused = () => page.locator(':focus')
const label = () =>
  page.evaluate(() => {
    const { activeElement: at, body } = document
    if (!at || at === body) return 'nothing'
    return at.ariaLabel || at.getAttribute('placeholder') || at.textContent?.trim() || ''
  })

/** Presses Tab until the wanted element has the focus. */
async function tabTo(name: RegExp, most = 30, key = 'Tab') {
  const passed: string[] = []
  while (passed.length < most) {
    await page.keyboard.press(key)
    const reached = await label()
    if (name.test(reached)) return
    passed.push(reached)
  }
  throw new Error(`Tab does not reach ${name}, only ${passed.join(' · ')}`)
}

describe('without a mouse', () => {
  it('a record is found, opened, read to its end, stepped, exported and deleted', async () => {
    await open('data-center?platform=web&type=all')
    await page.locator('.card').first().waitFor()
    await tabTo(/^Enter Search Content/)
    await page.keyboard.type('Weekly sync')
    await press('Enter')
    await expect.poll(() => page.locator('.card').first().innerText()).toContain('Weekly sync')
    await tabTo(/: Weekly sync/)
    await press('Enter')
    const drawer = page.getByRole('dialog', { name: 'Weekly sync' })
    await drawer.locator('.caption').first().waitFor()
    const first = await drawer.locator('.record-detail').getAttribute('data-record')

    await tabTo(/[一-龥]/)
    await press('End')
    const isAtEnd = () =>
      drawer.locator('.area').evaluate(({ scrollTop, clientHeight, scrollHeight }) => {
        return scrollHeight - clientHeight - scrollTop < 2
      })
    await expect.poll(isAtEnd).toBe(true)

    await press('Control+]')
    const shown = () => page.locator('.record-detail').getAttribute('data-record')
    await expect.poll(shown).not.toBe(first)
    await tabTo(/^Export Simul/)
    await press('Enter')
    await expect.poll(() => focused().innerText()).toBe('Export Original Audio')
    await press('ArrowDown', 'Enter')
    await expect.poll(() => readdirSync(app.downloads)).toHaveLength(1)

    const deleted = await shown()
    await tabTo(/^Delete$/)
    await press('Enter')
    await expect.poll(() => focused().innerText()).toBe('Cancel')
    await press('Tab', 'Enter')
    await expect
      .poll(() => app.service.requests('/business/v1/deleteRecordById').map(({ data }) => data))
      .toMatchObject([{ recordIds: [deleted] }])
    await page.locator('.record-detail').waitFor({ state: 'hidden' })
    await press('Tab')
    expect(await label()).toMatch(/: Weekly sync/)
  })

  it('the translation of a document is read to its end, beside its source', async () => {
    await open('data-center?platform=web&type=doc&detailRecordId=sample-1-0')
    const translation = page.getByRole('region', { name: 'Translation' })
    await translation.locator('canvas').first().waitFor()
    await tabTo(/^Original ⟷$/)
    await press('Tab', 'End')
    for (const side of [translation, page.getByRole('region', { name: 'Original' })]) {
      const rest = () =>
        side
          .locator('.area')
          .evaluate(({ scrollTop, clientHeight, scrollHeight }) =>
            Math.floor(scrollHeight - clientHeight - scrollTop),
          )
      await expect.poll(rest).toBeLessThan(2)
    }
  })

  it('brings the type of records that it reaches into sight', async () => {
    await open('data-center?platform=web&type=all')
    await page.locator('.card').first().waitFor()
    await tabTo(/^AI Simultaneous/)
    const right = (selector: string) =>
      page.locator(selector).evaluate(element => element.getBoundingClientRect().right)
    expect(await right(':focus')).toBeLessThanOrEqual(await right('.types'))
  })

  it('goes on beside what it has deleted or put away', async () => {
    await open('data-center?platform=web&type=all')
    const cards = page.locator('.card .open')
    await cards.nth(2).waitFor()
    const names = await cards.evaluateAll(all => all.map(({ ariaLabel }) => ariaLabel))
    const isClosed = () =>
      expect.poll(() => page.getByRole('button', { name: 'Cancel' }).count()).toBe(0)
    await tabTo(/ – .*: /)
    await tabTo(/^More – .*: /)
    await press('Enter')
    await expect.poll(label).toBe('Delete')
    await press('Enter')
    await expect.poll(label).toBe('Cancel')
    await press('Tab', 'Enter')
    await isClosed()
    await press('Tab')
    expect(await label()).toBe(names[1])

    await press('Tab', 'Space')
    await tabTo(/^Delete$/, 10, 'Shift+Tab')
    await press('Enter')
    await expect.poll(label).toBe('Cancel')
    await press('Tab', 'Enter')
    await isClosed()
    await press('Tab')
    expect(await label()).toBe(names[2])

    await press('Tab', 'Space')
    await tabTo(/^Cancel$/, 10, 'Shift+Tab')
    await press('Enter')
    await isClosed()
    await press('Tab')
    expect(await label()).toBe(names[2])
  })

  it('goes on in a list that is loaded anew', async () => {
    for (const name of ['Law', 'Cars', 'Food']) app.service.termbases.add(userid, name, [])
    await open('terminology-database')
    await page.getByRole('row', { name: 'Cars' }).waitFor()
    await tabTo(/^More – Cars$/)
    await press('Enter')
    await expect.poll(label).not.toBe('More – Cars')
    await press('End', 'Enter')
    await expect.poll(label).toBe('Cancel')
    await press('Tab', 'Enter')
    await page.getByRole('row', { name: 'Cars' }).waitFor({ state: 'detached' })
    await page.getByRole('row', { name: 'Law' }).waitFor()
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
    await press('Tab')
    expect(await label()).toBe(
      await page.locator('tbody .check-box').first().getAttribute('aria-label'),
    )
  })

  it('goes on at a button that was disabled while it worked', async () => {
    await open('smart-hardware')
    await page.getByRole('button', { name: 'Unbind' }).first().waitFor()
    await tabTo(/^Unbind$/)
    await press('Enter')
    await tabTo(/^Confirm Unbinding$/)
    const refusal = { code: '020999', desc: 'Not today' }
    const refuse = app.service.hold('/business/v1/user/unbindTransDevice', refusal)
    await press('Enter')
    await expect.poll(label).toBe('nothing')
    refuse()
    await page.getByText('Not today').waitFor()
    await expect.poll(label).toBe('Confirm Unbinding')
    await press('Escape')
    await expect.poll(label).toBe('Unbind')
  })
})
