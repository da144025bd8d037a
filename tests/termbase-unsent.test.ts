import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { TermPair } from '../service/termbases'
import { readTermRows } from '../service/termbases/workbook'
import { type App, launch } from './app'
import { reload, signIn, startAfresh } from './page-stores'
import { savedFile } from './saved-file'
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

async function inList(name: string, action: string) {
  await page.getByRole('row', { name }).getByRole('button').last().click()
  await page.getByRole('menuitem', { name: action }).click()
}

const isKept = () => page.evaluate(() => JSON.stringify(localStorage).includes('termbase-unsent'))

it('stores what was typed while the login expired once its user is back, and shows it to nobody else', async () => {
  const base = await openBase('过期', [['一', 'one']])
  const expire = ['update', 'add'].map(change =>
    app.service.hold(`${PATH}${change}HotwordContent`, { code: '999997' }),
  )
  await cell(0, 'English').fill('uno')
  await type(['提单', '合同', '仲裁'])
  for (const answer of expire) answer()
  await page.waitForURL(url => !url.hash.includes('terminology'))
  expect(stored('过期')).toEqual([['一', 'one']])

  await signIn(app, page, '13800001099')
  await page.waitForTimeout(1000)
  expect(stored('过期')).toEqual([['一', 'one']])

  app.service.reset()
  app.service.accounts.resendAfter(0)
  await signIn(app, page, phone)
  const sources = ['一', '提单', '合同', '仲裁']
  await until(() => {
    expect(stored('过期')?.map(([source]) => source)).toEqual(sources)
    expect(stored('过期')?.[0]).toEqual(['一', 'uno'])
  })
  await visit(base.baseId)
  await until(async () => expect(await sourceTexts()).toEqual(sources))
})

it('stores at the next start what the service had not taken when the page ended', async () => {
  await openBase('断电', [['一', 'one']])
  app.service.next(`${PATH}updateHotwordContent`, { silent: true }, Infinity)
  app.service.hold(`${PATH}addHotwordContent`)
  await cell(0, 'English').fill('uno')
  await type(['提单', '合同'])
  await until(() => expect(stored('断电')).toHaveLength(2))
  app.service.reset()
  await reload(page)
  await until(() =>
    expect(stored('断电')).toEqual([
      ['一', 'uno'],
      ['提单', 'Bill of lading'],
      ['合同', 'Contract'],
    ]),
  )
})

it("keeps a refused term in the device's glossary in which it was typed", async () => {
  const base = await openBase('设备', [['海关', 'customs']])
  base.kind = 'device'
  await page.reload()
  const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click()
  await tab('Translation')
  const refuse = app.service.hold(`${PATH}addHotwordContent`, { code: '610012' })
  await type(['提单'])
  await tab('Recognition')
  refuse()
  await page.getByText('Non-compliant Content').waitFor()
  await until(async () => expect(await sourceTexts()).toEqual([]))
  await tab('Translation')
  await until(async () => expect(await sourceTexts()).toEqual(['海关', '提单']))
  expect(stored('设备')).toHaveLength(1)
  await cell(1, 'Chinese').focus()
  await page.keyboard.press('Enter')
  await until(() => expect(stored('设备')).toHaveLength(2))
})

it('keeps in sight what breaks the rules of devices, and sends it once it is put right', async () => {
  const base = app.service.termbases.add(userid, '规矩', [['海关', 'customs']])
  base.kind = 'device'
  const open = async () => {
    await page.evaluate(
      hash => location.assign(hash),
      `#/terminology-database?tab=detail&id=${base.baseId}`,
    )
    await page.getByRole('tab', { name: 'Translation', exact: true }).click()
    await cell(0, 'English').waitFor()
  }
  const isShown = async () => {
    await until(async () => {
      expect(await cell(0, 'English').inputValue()).toBe('customs 1')
      expect(await cell(0, 'English').getAttribute('aria-invalid')).toBe('true')
    })
    expect(stored('规矩')).toEqual([['海关', 'customs']])
  }
  await open()
  await cell(0, 'English').fill('customs 1')
  await cell(0, 'English').blur()
  await page.getByText('English terms can contain').waitFor()
  const loads = () => app.service.requests(`${PATH}exportHotwordBase`).length
  const loadsBefore = loads()
  await search('海')
  await until(() => expect(loads()).toBeGreaterThan(loadsBefore))
  await isShown()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await open()
  await isShown()
  await reload(page)
  await page.waitForTimeout(1500)
  await open()
  await isShown()

  await cell(0, 'English').fill('customs house')
  await page.keyboard.press('Enter')
  await until(() => expect(stored('规矩')).toEqual([['海关', 'customs house']]))
  expect(await cell(0, 'English').getAttribute('aria-invalid')).toBe('false')
})

it('stores the last text of each cell when the page ended before the answer to an earlier one', async () => {
  await openBase('迟', [
    ['一', 'one'],
    ['二', 'two'],
  ])
  app.service.hold(`${PATH}updateHotwordContent`, {}, 2)
  await cell(0, 'Chinese').fill('壹')
  await cell(1, 'English').fill('dos')
  await page.keyboard.press('Enter')
  await until(() =>
    expect(stored('迟')).toEqual([
      ['壹', 'one'],
      ['二', 'dos'],
    ]),
  )
  await cell(0, 'English').fill('uno')
  await cell(1, 'English').fill('two')
  await reload(page)
  await until(() =>
    expect(stored('迟')).toEqual([
      ['壹', 'uno'],
      ['二', 'two'],
    ]),
  )
})

it('stores a text that the network refused, although the other one of its term was changed since', async () => {
  await openBase('两格', [
    ['一', 'one'],
    ['二', 'two'],
  ])
  app.service.next(`${PATH}updateHotwordContent`, { drop: 'before' }, 2)
  await cell(0, 'Chinese').fill('壹')
  await cell(1, 'English').fill('dos')
  await page.keyboard.press('Enter')
  await until(async () => expect(await sourceTexts()).toEqual(['一', '二']))
  await until(async () => expect(await cell(1, 'English').inputValue()).toBe('two'))
  await cell(0, 'English').fill('uno')
  await cell(1, 'Chinese').fill('贰')
  await page.keyboard.press('Enter')
  await until(() =>
    expect(stored('两格')).toEqual([
      ['一', 'uno'],
      ['贰', 'two'],
    ]),
  )
  await reload(page)
  await until(() =>
    expect(stored('两格')).toEqual([
      ['壹', 'uno'],
      ['贰', 'dos'],
    ]),
  )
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

it.each([
  ['at once', false],
  ['at the next visit, after a dead line', true],
])('changes a term %s that was stored although its answer got lost', async (_, isLater) => {
  await openBase('改口', [])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'after' })
  await type(['提单'])
  await page.getByText('Network error').waitFor()
  const release = isLater && app.service.hold(`${PATH}exportHotwordBase`)
  await cell(0, 'Chinese').fill('海运提单')
  await page.keyboard.press('Enter')
  if (release) {
    await until(() => expect(app.service.requests(`${PATH}exportHotwordBase`)).toHaveLength(3))
    await reload(page)
    release()
  }
  await until(() => expect(stored('改口')).toEqual([['海运提单', 'Bill of lading']]))
})

it.each([
  ['never arrives', 'before', false],
  ['is stored, and its answer lost after the editor was left', 'after', true],
] as const)(
  'stores a new term as it was typed last when the first attempt %s',
  async (_, drop, isLeft) => {
    const base = await openBase('再改', [])
    const release = app.service.hold(`${PATH}addHotwordContent`, { drop })
    await type(['提单'])
    await until(() => expect(app.service.requests(`${PATH}addHotwordContent`)).toHaveLength(1))
    for (const text of ['海运提单', '电放提单']) {
      await cell(0, 'Chinese').fill(text)
      await page.keyboard.press('Tab')
    }
    if (isLeft) await page.getByRole('button', { name: 'Back', exact: true }).click()
    release()
    await until(() => expect(stored('再改')).toEqual([['电放提单', 'Bill of lading']]))
    if (isLeft) await visit(base.baseId)
    await page.waitForTimeout(300)
    expect((await sourceTexts()).filter(Boolean)).toEqual(['电放提单'])
  },
)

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

it('shows once what has lost its place meanwhile, and changes nothing that is newer', async () => {
  const gone = await openBase('没了', [])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'before' })
  await type(['提单'])
  await until(() => expect(app.service.requests(`${PATH}addHotwordContent`)).toHaveLength(1))
  const base = await openBase('改了', [
    ['一', 'one'],
    ['二', 'two'],
  ])
  app.service.next(`${PATH}updateHotwordContent`, { drop: 'before' }, 2)
  await cell(0, 'English').fill('uno')
  await cell(1, 'English').fill('dos')
  await page.keyboard.press('Enter')
  await until(() => expect(app.service.requests(`${PATH}updateHotwordContent`)).toHaveLength(2))
  gone.owner = ''
  Object.assign(base.terms[0]!, { targetText: 'eins' })
  Object.assign(base.terms[1]!, { srcText: '贰' })

  await reload(page)
  await page.getByText('提单 – Bill of lading').waitFor()
  await page.getByText('一 – uno').waitFor()
  await until(() =>
    expect(stored('改了')).toEqual([
      ['一', 'eins'],
      ['贰', 'dos'],
    ]),
  )
  await until(async () => expect(await isKept()).toBe(false))
})

it.each([
  ['the editor', '编'],
  ['the list', '单'],
])('saves no file from %s that lacks what was typed', async (place, name) => {
  await openBase(name, [['一', 'one']])
  const isInList = place === 'the list'
  const changes = ['update', 'add'].map(change => `${PATH}${change}HotwordContent`)
  for (const path of changes) app.service.next(path, { drop: 'before' }, 2)
  const areSent = (times: number) =>
    until(() => {
      for (const path of changes) expect(app.service.requests(path)).toHaveLength(times)
    })
  await cell(0, 'English').fill('uno')
  await type(['提单'])
  await areSent(1)
  const exportButton = page.getByRole('button', { name: 'Export', exact: true })
  const save = () => (isInList ? inList(name, 'Export') : exportButton.click())
  if (isInList) await page.getByRole('button', { name: 'Back', exact: true }).click()
  // What is still on its way isn't sent again from here.
  else
    await until(async () => {
      expect(await cell(0, 'English').inputValue()).toBe('one')
      expect(await page.locator('[aria-busy="true"]').count()).toBe(0)
    })
  await save()
  await areSent(2)
  await page.locator('.ring, .el-button.is-loading').waitFor({ state: 'detached' })
  const file = await savedFile(app, save)
  // An earlier one would have taken the name.
  expect(file.name).toBe(`${name}.xlsx`)
  expect(readTermRows(file.content)).toEqual([
    { srcText: '一', targetText: 'uno' },
    { srcText: '提单', targetText: 'Bill of lading' },
  ])
})

it.each([
  ['Chinese', '海运提单', ['海运提单', 'Bill of lading']],
  ['English', 'B/L', ['提单', 'B/L']],
] as const)(
  'exports once a new term whose %s is changed while it is stored',
  async (column, text, term) => {
    await openBase('改', [])
    const release = app.service.hold(`${PATH}addHotwordContent`)
    await type(['提单'])
    await until(() => expect(app.service.requests(`${PATH}addHotwordContent`)).toHaveLength(1))
    await cell(0, column).fill(text)
    const file = await savedFile(app, async () => {
      await page.getByRole('button', { name: 'Export', exact: true }).click()
      release()
    })
    expect(readTermRows(file.content)).toEqual([{ srcText: term[0], targetText: term[1] }])
    expect(stored('改')).toEqual([term])
  },
)

it('exports what was typed although the termbase is still loading', async () => {
  const { baseId } = await openBase('载', [])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'before' })
  await type(['提单'])
  await page.getByText('Network error').waitFor()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  const release = app.service.hold(`${PATH}queryHotwordBase`)
  const file = await savedFile(app, async () => {
    await page.evaluate(
      hash => location.assign(hash),
      `#/terminology-database?tab=detail&id=${baseId}`,
    )
    await page.getByRole('button', { name: 'Export', exact: true }).click()
    release()
  })
  expect(file.name).toBe('载.xlsx')
  expect(readTermRows(file.content)).toEqual([{ srcText: '提单', targetText: 'Bill of lading' }])
})

it.each(['Cancel', 'Confirm Deletion'])(
  'misses nothing of a termbase that was deleted although the answer got lost, whether the user goes on with "%s"',
  async goOn => {
    await openBase('弃库', [])
    app.service.next(`${PATH}addHotwordContent`, { drop: 'before' })
    await type(['提单'])
    await page.getByText('Network error').waitFor()
    await page.getByRole('button', { name: 'Back', exact: true }).click()
    app.service.next(`${PATH}batchDeleteHotwordBases`, { drop: 'after' })
    await inList('弃库', 'Delete')
    await page.getByRole('button', { name: 'Confirm Deletion', exact: true }).click()
    await until(() => expect(stored('弃库')).toBe(undefined))
    await page.getByRole('button', { name: goOn, exact: true }).click()
    await page.getByText('Click to create your Termbase!').waitFor()
    expect(await isKept()).toBe(true)
    await reload(page)
    await until(async () => expect(await isKept()).toBe(false))
    expect(await page.getByText('提单').count()).toBe(0)
  },
)

it('tells of what was lost with a termbase that the service had refused to delete', async () => {
  await openBase('留库', [])
  app.service.next(`${PATH}addHotwordContent`, { drop: 'before' })
  await type(['提单'])
  await page.getByText('Network error').waitFor()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  app.service.next(`${PATH}batchDeleteHotwordBases`, { code: '500004' })
  await inList('留库', 'Delete')
  await page.getByRole('button', { name: 'Confirm Deletion', exact: true }).click()
  await page.getByText('managed by the operations team').waitFor()
  app.service.next(`${PATH}queryHotwordBase`, { code: '101003' })
  await reload(page)
  await page.getByText('Data Error: 提单').waitFor()
})

it('leaves the last term as it is when the user types on in a full termbase', async () => {
  const pairs = Array.from({ length: 99 }, (_, at): TermPair => [`${at}`, `${at}`])
  await openBase('满', pairs)
  await type(['last', 'more'])
  await page.getByText('Only 100 term pairs').waitFor()
  await until(() => expect(stored('满')?.at(-1)?.[0]).toBe('last'))
})
