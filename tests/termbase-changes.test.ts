import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { TermPair } from '../service/termbases'
import { type App, launch } from './app'
import { signIn, startAfresh } from './page-stores'
import { until } from './until'

const PATH = '/business/v1/doc/'

let app: App
let page: Page
let phone: string
let userid: string
let number = 10

beforeAll(async () => {
  app = await launch()
})
afterAll(() => app.close())

beforeEach(async () => {
  app.service.reset()
  app.service.accounts.resendAfter(0)
  page = await app.window('main')
  phone = `138000010${number++}`
  userid = app.service.accounts.signIn(phone).userid
  await signIn(app, page, phone)
})
afterEach(() => startAfresh(page))

const cell = (row: number, column: 'Chinese' | 'English') =>
  page.getByRole('textbox', { name: column, exact: true }).nth(row)
const sourceTexts = () =>
  page
    .getByRole('textbox', { name: 'Chinese', exact: true })
    .evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).value))

const stored = (name: string) => app.service.termbases.pairs(userid, name)

async function openBase(name: string, pairs: TermPair[]) {
  const base = app.service.termbases.add(userid, name, pairs)
  await visit(base.baseId)
  return base
}

async function visit(baseId: string) {
  await page.evaluate(
    hash => location.assign(hash),
    `#/terminology-database?tab=detail&id=${baseId}`,
  )
  await page.getByRole('button', { name: 'Add Term Pair', exact: true }).waitFor()
}

async function type(words: string[]) {
  await page.getByRole('button', { name: 'Add Term Pair', exact: true }).click()
  for (const word of words) {
    await page.keyboard.type(word)
    await page.keyboard.press('Enter')
  }
}

async function search(keyword: string) {
  await page.getByPlaceholder('Enter Search Content').fill(keyword)
  await page.keyboard.press('Enter')
}

async function remove(term: string) {
  await page.getByRole('checkbox', { name: term, exact: true }).focus()
  await page.keyboard.press('Space')
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByRole('button', { name: 'Confirm Deletion', exact: true }).click()
  await page.getByText('Deletion Successful').waitFor()
}

it('keeps in its cell what breaks the rules of devices, and sends it once it is put right', async () => {
  const base = app.service.termbases.add(userid, '规矩', [['海关', 'customs']])
  base.kind = 'device'
  await page.evaluate(
    hash => location.assign(hash),
    `#/terminology-database?tab=detail&id=${base.baseId}`,
  )
  await page.getByRole('tab', { name: 'Translation', exact: true }).click()
  await cell(0, 'English').fill('customs 1')
  await cell(0, 'English').blur()
  await page.getByText('English terms can contain').waitFor()
  expect(await cell(0, 'English').inputValue()).toBe('customs 1')
  expect(await cell(0, 'English').getAttribute('aria-invalid')).toBe('true')
  await cell(0, 'English').fill('customs house')
  await page.keyboard.press('Enter')
  await until(() => expect(stored('规矩')).toEqual([['海关', 'customs house']]))
  expect(app.service.requests(`${PATH}updateHotwordContent`)).toHaveLength(1)

  await type(['的', '牛奶'])
  await until(() => expect(stored('规矩')?.at(-1)).toEqual(['牛奶', "Cow's milk"]))
  expect(await sourceTexts()).toContain('的')
})

it('does nothing in the name of the next user with what the former one was typing', async () => {
  await openBase('换', [['一', 'one']])
  await cell(0, 'English').fill('uno')
  await signIn(app, page, `139000010${number}`)
  await page.getByRole('button', { name: 'Create Termbase' }).waitFor()
  await page.waitForTimeout(300)
  expect(app.service.requests(`${PATH}updateHotwordContent`)).toEqual([])
})

it('lets the last change count when the editor is left and opened again meanwhile', async () => {
  const base = await openBase('回', [['一', 'one']])
  app.service.next(`${PATH}updateHotwordContent`, { delay: 1500 })
  await cell(0, 'English').fill('uno')
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await visit(base.baseId)
  expect(await cell(0, 'English').inputValue()).toBe('uno')
  await cell(0, 'English').fill('dos')
  await page.keyboard.press('Enter')
  await until(() => expect(stored('回')).toEqual([['一', 'dos']]))
})

it.each([
  ['is still on its way', { delay: 1500 }],
  ['was stored although its answer got lost', { drop: 'after' }],
] as const)('deletes a new term that %s', async (_, steer) => {
  await openBase('弃', [['一', 'one']])
  app.service.next(`${PATH}addHotwordContent`, steer)
  await type(['提单'])
  await until(() => expect(app.service.requests(`${PATH}addHotwordContent`)).toHaveLength(1))
  await remove('提单')
  await until(async () => expect(await sourceTexts()).not.toContain('提单'))
  expect(stored('弃')).toEqual([['一', 'one']])
})

it('deletes a stored term while the service is silent about a new one', async () => {
  await openBase('静', [['一', 'one']])
  app.service.next(`${PATH}addHotwordContent`, { silent: true })
  await type(['提单'])
  await until(() => expect(app.service.requests(`${PATH}addHotwordContent`)).toHaveLength(1))
  await remove('一')
  expect(await page.getByText('Network error').count()).toBe(0)
  expect(stored('静')).toEqual([])
})

it('changes a new term that was stored although its answer got lost', async () => {
  await openBase('改口', [])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'after' })
  await type(['提单'])
  await page.getByText('Network error').waitFor()
  await cell(0, 'Chinese').fill('海运提单')
  await page.keyboard.press('Enter')
  await until(() =>
    expect(stored('改口')).toEqual([['海运提单', 'Shipping by sea bill of lading']]),
  )
})

it('shows a term once that was stored although its answer got lost, whatever is searched for', async () => {
  await openBase('一次', [['一', 'one']])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'after' }, 2)
  await type(['提单', '合同'])
  await until(() => expect(stored('一次')).toHaveLength(3))
  await search('提')
  await until(async () => expect(await sourceTexts()).toEqual(['提单', '合同']))
  await remove('合同')
  await search('')
  await until(async () => expect(await sourceTexts()).toEqual(['一', '提单']))
  expect(stored('一次')).toHaveLength(2)
})

it('brings back the text of a cell that was cleared from another one', async () => {
  await openBase('叉', [['一', 'one']])
  await cell(0, 'Chinese').click()
  await cell(0, 'English').hover()
  await page.getByRole('button', { name: 'Clear', exact: true }).last().click()
  await page.keyboard.press('Shift+Tab')
  await until(async () => expect(await cell(0, 'English').inputValue()).toBe('one'))
})

it('lets nobody type in a cell that a search is about to take away', async () => {
  await openBase('搜', [['一', 'one']])
  await search('')
  expect(await cell(0, 'Chinese').count()).toBe(0)
  await cell(0, 'Chinese').waitFor()
})

it('stores a new term that is ticked before it is left', async () => {
  await openBase('勾', [['一', 'one']])
  await page.getByRole('button', { name: 'Add Term Pair', exact: true }).click()
  await page.keyboard.type('提单')
  await page.getByRole('checkbox', { name: '提单', exact: true }).click()
  await cell(0, 'English').click()
  await until(() => expect(stored('勾')).toHaveLength(2))
})

it('leaves the last term as it is when the user types on in a full termbase', async () => {
  const pairs = Array.from({ length: 99 }, (_, at): TermPair => [`${at}`, `${at}`])
  await openBase('满', pairs)
  await type(['last', 'more'])
  await page.getByText('Only 100 term pairs').waitFor()
  await until(() => expect(stored('满')?.at(-1)?.[0]).toBe('last'))
})
