import { existsSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { makeDocx } from '../service/documents/office'
import type { TermPair } from '../service/termbases'
import { readTermRows } from '../service/termbases/workbook'
import { writeTermSheet } from '../src/common/term-sheet'
import { type App, launch } from './app'
import { chooseFiles } from './chosen-files'
import { signIn, startAfresh } from './page-stores'
import { savedFile } from './saved-file'
import { until } from './until'

const PATH = '/business/v1/doc/'
const LIST = '#/terminology-database'

let app: App
let page: Page
let userid: string
let number = 60

beforeAll(async () => {
  app = await launch()
  await (await app.window('main')).clock.install()
})
afterAll(() => app.close())

beforeEach(async () => {
  app.service.reset()
  page = await app.window('main')
  const phone = `138000000${number++}`
  userid = app.service.accounts.signIn(phone).userid
  await signIn(app, page, phone)
})
afterEach(() => startAfresh(page))

const go = (hash: string) => page.evaluate(hash => location.assign(hash), hash)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const message = (text: string) => page.getByText(text).first().waitFor()
const cell = (row: number, column: 'Chinese' | 'English') =>
  page.getByRole('textbox', { name: column, exact: true }).nth(row)

/** The service is done with its work, and the page asks for it again. */
async function passTime() {
  await app.service.termbases.pass(10_000)
  await page.clock.fastForward(5000)
}

const terms = (pairs: TermPair[]) => pairs.map(([srcText, targetText]) => ({ srcText, targetText }))
/** What the service holds of the user's termbase of that name. */
const stored = (name: string) => app.service.termbases.pairs(userid, name)

async function openBase(name: string, pairs: TermPair[]) {
  const base = app.service.termbases.add(userid, name, pairs)
  await go(`${LIST}?tab=detail&id=${base.baseId}`)
  await cell(0, 'Chinese').or(button('Add Term Pair')).first().waitFor()
  return base
}

async function workbook(pairs: TermPair[]) {
  const sheet = { terms: terms(pairs), capacity: 100, isForDevice: false, hasTargets: true }
  return Buffer.from(await (await writeTermSheet(sheet)).arrayBuffer())
}

async function upload(name: string, buffer: Buffer) {
  const chooser = page.waitForEvent('filechooser')
  await button('Click/Drag for Upload').click()
  await (await chooser).setFiles({ name, mimeType: '', buffer })
  await button('Start Extraction').click()
}

async function tick(name: string) {
  await page.getByRole('checkbox', { name, exact: true }).focus()
  await page.keyboard.press('Space')
}

describe('a workbook', () => {
  it('becomes a termbase once its conflicts are settled, and comes back with the same terms', async () => {
    const odd: TermPair[] = [
      ['=1+1', 'line\nbreak'],
      ['茶🍵', 'العربية & <tag>'],
      ['长'.repeat(500), '"quoted"'],
    ]
    await go(LIST)
    await button('Create Termbase').click()
    await page.getByRole('menuitem', { name: 'Template Create' }).click()
    const conflict: TermPair[] = [
      ['提单', 'bill of lading'],
      ['提单', 'B/L'],
    ]
    await upload('贸易.xlsx', await workbook([...odd, ...conflict]))
    await page.getByText('B/L').click()
    await button('Confirm').click()
    await page.getByText('4/ 100').waitFor()
    const expected = [...odd, ['提单', 'B/L']]
    expect(stored('贸易')).toEqual(expected)

    const file = await savedFile(app, () => button('Export').click())
    expect(file.name).toBe('贸易.xlsx')
    expect(readTermRows(file.content)).toEqual(terms(expected as TermPair[]))

    await button('Back').click()
    await button('Template Create').click()
    await upload('再来.xlsx', file.content)
    await page.getByText('4/ 100').waitFor()
    expect(stored('再来')).toEqual(expected)
  })

  it('that was changed after its choice is asked for again', async () => {
    const path = join(app.userData, 'Weather.xlsx')
    writeFileSync(path, await workbook([['雨', 'rain']]))
    // The browser takes changes within a second for none.
    utimesSync(path, 1e9, 1e9)
    await go(LIST)
    await button('Create Termbase').click()
    await page.getByRole('menuitem', { name: 'Template Create' }).click()
    await chooseFiles(page, [path], '.term-upload')
    writeFileSync(path, await workbook([['雪', 'snow']]))
    await button('Start Extraction').click()
    await message('Please upload the file again')
    await chooseFiles(page, [path], '.term-upload')
    await button('Start Extraction').click()
    await until(() => expect(stored('Weather')).toEqual([['雪', 'snow']]))
  })

  it('is listed when the creation was cancelled too late', async () => {
    await go(LIST)
    await button('Create Termbase').click()
    await page.getByRole('menuitem', { name: 'Template Create' }).click()
    const release = app.service.hold(`${PATH}uploadHotwordFile`)
    await upload('迟.xlsx', await workbook([['茶', 'tea']]))
    await until(() => expect(stored('迟')).toHaveLength(1))
    await button('Cancel').click()
    release()
    await button('迟').waitFor()

    await button('Template Create').click()
    app.service.next(`${PATH}uploadHotwordFile`, { drop: 'after' })
    await upload('断.xlsx', await workbook([['茶', 'tea']]))
    await message('Network error')
    await button('Cancel').click()
    await button('断').waitFor()
  })

  it('leaves the user with the next creation that has begun meanwhile', async () => {
    app.service.termbases.add(userid, '旧', [])
    await go(LIST)
    await button('旧').waitFor()
    await button('Template Create').click()
    const release = app.service.hold(`${PATH}queryHotwordBases`)
    await upload('新.xlsx', await workbook([['茶', 'tea']]))
    await button('Start Extraction').waitFor({ state: 'hidden' })
    await button('AI Create').click()
    await page.getByText('Supports PDF').waitFor()
    release()
    await button('新').waitFor()
    expect(await page.getByText('Supports PDF').isVisible()).toBe(true)
  })

  it('is imported into a termbase, whose terms change as chosen', async () => {
    await openBase('合同', [
      ['仲裁', 'arbitration'],
      ['违约', 'breach'],
    ])
    await button('Import').hover()
    await page.getByRole('menuitem', { name: 'Template Import' }).click()
    await upload(
      'more.xlsx',
      await workbook([
        ['仲裁', 'arbitral proceedings'],
        ['条款', 'clause'],
      ]),
    )
    await page.getByText('arbitral proceedings').click()
    await button('Confirm').click()
    await page.getByText('3/ 100').waitFor()
    expect(stored('合同')).toEqual([
      ['仲裁', 'arbitral proceedings'],
      ['违约', 'breach'],
      ['条款', 'clause'],
    ])
  })
})

describe('a document', () => {
  const contract = makeDocx(['仲裁（arbitration）在伦敦。仲裁（arbitral proceedings）费用。'])
  const begin = async (name: string) => {
    await page.getByRole('button', { name: /^(AI Create|Create Termbase)$/ }).click()
    const entry = page.getByRole('menuitem', { name: 'AI Create' })
    if (await entry.isVisible()) await entry.click()
    await upload(`${name}.docx`, contract)
  }
  const isCancelled = () =>
    until(() => expect(app.service.requests(`${PATH}extract/cancel`)).toHaveLength(1))

  it('gives its terms after a choice in the middle', async () => {
    await go(LIST)
    await begin('合同')
    await until(() => expect(app.service.requests(`${PATH}extract/record`)).toHaveLength(1))
    await passTime()
    await page.getByText('arbitral proceedings').click()
    await button('Confirm').click()
    await message('Termbase created successfully')
    expect(stored('合同')).toContainEqual(['仲裁', 'arbitral proceedings'])
  })

  it('without terms makes no termbase, and opens no other one', async () => {
    app.service.termbases.add(userid, '旧', [])
    const release = app.service.hold(`${PATH}queryHotwordBases`)
    await go(LIST)
    await button('AI Create').click()
    await page.getByText('Supports PDF').waitFor()
    release()
    await button('旧').waitFor()
    await upload('空.docx', makeDocx(['好。']))
    await until(() => expect(app.service.requests(`${PATH}extract/record`)).toHaveLength(1))
    await passTime()
    await message('No term pairs extracted')
    await button('旧').waitFor()
    await page.waitForTimeout(500)
    expect(page.url()).toContain(LIST)
    expect(await button('旧').isVisible()).toBe(true)
  })

  it('is forgotten when cancelled, before and after the reply to its upload', async () => {
    await go(LIST)
    const release = app.service.hold(`${PATH}extract/upload`)
    await begin('早')
    await button('Cancel').click()
    await button('Start Extraction').waitFor({ state: 'hidden' })
    release()
    await isCancelled()
    app.service.reset()

    await begin('晚')
    await until(() => expect(app.service.requests(`${PATH}extract/record`)).toHaveLength(1))
    await button('Cancel').click()
    await isCancelled()
    await begin('新')
    await until(() => expect(app.service.requests(`${PATH}extract/record`)).toHaveLength(2))
    await passTime()
    await button('Confirm').click()
    await message('Termbase created successfully')
    expect(app.service.termbases.of(userid).map(({ name }) => name)).toEqual(['新'])
  })
})

it('deletes the termbase that the question is about, whatever was asked for before', async () => {
  for (const name of ['甲', '乙']) app.service.termbases.add(userid, name, [])
  await go(LIST)
  const askToDelete = async (name: string) => {
    await page.getByRole('row', { name }).getByRole('button').last().click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
  }
  app.service.next(`${PATH}queryHotwordBase`, { code: '000000', data: null })
  await askToDelete('甲')
  await message('Network error')

  const asked = () => app.service.requests(`${PATH}queryHotwordBase`).length
  const release = app.service.hold(`${PATH}queryHotwordBase`)
  const answered = page.waitForResponse(`**${PATH}queryHotwordBase`)
  await askToDelete('甲')
  await until(() => expect(asked()).toBe(2))
  await askToDelete('乙')
  await button('Confirm Deletion').waitFor()
  // The answer about the first one comes while the question is read.
  release()
  await answered
  await button('Confirm Deletion').click()
  await message('Deletion Successful')
  expect(app.service.termbases.of(userid).map(({ name }) => name)).toEqual(['甲'])
})

describe('the editor', () => {
  const walk = Array.from({ length: 12 }, (_, at): TermPair => [`词${at}`, `word ${at}`])

  it('stores every text as it was typed, however slow the service is', async () => {
    await openBase('慢', walk)
    app.service.next(`${PATH}updateHotwordContent`, { delay: 250 }, Infinity)
    await cell(0, 'Chinese').click()
    for (const [at] of walk.entries()) {
      for (const key of [at % 2 ? 'Enter' : 'Tab', 'Enter']) {
        await page.keyboard.press('End')
        await page.keyboard.type('新')
        await page.keyboard.press(key)
      }
    }
    const changed = walk.map(([source, target]) => [`${source}新`, `${target}新`])
    await until(() => expect(stored('慢')).toEqual(changed))
  })

  it('stores new terms in the order in which they are typed, without any wait between them', async () => {
    await openBase('新词', [['旧', 'old']])
    const words = [...'茶米盐油酒糖纸笔书刀门窗桌椅床灯钟鞋帽伞'].map(sign => `${sign}叶`)
    app.service.next(`${PATH}addHotwordContent`, { delay: 250 })
    app.service.next(`${PATH}addHotwordContent`, { delay: 250, code: '610012' })
    app.service.next(`${PATH}addHotwordContent`, { delay: 250 })
    app.service.next(`${PATH}addHotwordContent`, { delay: 250, drop: 'after' })
    app.service.next(`${PATH}addHotwordContent`, { delay: 250 }, Infinity)
    app.service.speechCloud.reply('textTrans', { delay: 250 }, Infinity)
    await button('Add Term Pair').click()
    for (const word of words) {
      await page.keyboard.type(word)
      await page.keyboard.press('Enter')
    }
    await page.keyboard.type('还没写完')

    const sources = () => stored('新词')?.map(([source]) => source)
    const refused = words[1]!
    const accepted = ['旧', ...words.filter(word => word !== refused)]
    await vi.waitFor(() => expect(sources()).toEqual(accepted), { timeout: 60_000, interval: 200 })
    expect(stored('新词')?.every(([, target]) => /[a-z]/i.test(target))).toBe(true)
    expect(app.service.sockets('/text-translation')).toHaveLength(1)
    expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe(
      '还没写完',
    )

    app.service.reset()
    await page.getByRole('table').evaluate(table => table.scrollTo(0, 0))
    await until(async () => expect(await cell(2, 'Chinese').inputValue()).toBe(refused))
    for (const row of [2, 4]) {
      await cell(row, 'Chinese').focus()
      await page.keyboard.press('Enter')
    }
    await until(() =>
      expect(sources()?.toSorted()).toEqual(['旧', '还没写完', ...words].toSorted()),
    )
  }, 90_000)

  it('keeps what was typed when no translation comes', async () => {
    await openBase('难', [])
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    const failures = [
      { steer: { code: '000014', desc: 'sensitive' }, text: 'sensitive words' },
      { steer: { code: '020002', desc: 'pair' }, text: "don't currently support this language" },
      { steer: { frames: 0, drop: true }, text: 'Network error' },
    ]
    for (const { steer, text } of failures) {
      app.service.speechCloud.reply('textTrans', steer)
      await cell(0, 'Chinese').focus()
      await page.keyboard.press('Enter')
      await message(text)
      expect(await cell(0, 'Chinese').inputValue()).toBe('提单')
    }
    await cell(0, 'Chinese').focus()
    await page.keyboard.press('Enter')
    await until(() => expect(stored('难')).toHaveLength(1))
  })

  it('says once that the translation service is out of reach', async () => {
    await openBase('远', [])
    app.service.next('/text-translation', { delay: 60_000 })
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await page.keyboard.press('Enter')
    await page.clock.fastForward(5000)
    await message('提单: Network error')
    expect(await page.getByText('Network error').count()).toBe(1)
  })

  it('lets the user write the translation, and asks for none', async () => {
    await openBase('自己', [])
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await page.keyboard.press('Tab')
    await page.keyboard.type('B/L')
    await page.keyboard.press('Enter')
    await until(() => expect(stored('自己')).toEqual([['提单', 'B/L']]))
    expect(app.service.speechCloud.requests('textTrans')).toEqual([])
  })

  it('leaves the cursor with whoever types on when an answer comes late', async () => {
    await openBase('快', walk.slice(0, 4))
    const refuse = app.service.hold(`${PATH}updateHotwordContent`, { code: '610012' })
    await cell(0, 'Chinese').click()
    await page.keyboard.type('坏')
    for (let cells = 0; cells < 3; cells++) await page.keyboard.press('Enter')
    await page.keyboard.type('abcdef')
    refuse()
    await until(async () => expect(await cell(0, 'Chinese').inputValue()).toBe('词0'))
    await page.keyboard.type('ghijkl')
    expect(await cell(1, 'English').inputValue()).toContain('abcdefghijkl')

    const translate = app.service.speechCloud.hold('textTrans')
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await page.keyboard.press('Enter')
    await cell(2, 'English').fill('')
    await page.keyboard.type('mnopqrs')
    translate()
    await until(() => expect(stored('快')).toHaveLength(5))
    await page.keyboard.type('tuvwxyz')
    expect(await cell(2, 'English').inputValue()).toBe('mnopqrstuvwxyz')
  })

  it('stores what was typed last, wherever the user is taken, and exports it', async () => {
    await openBase('末', [['一', 'one']])
    const release = app.service.hold(`${PATH}updateHotwordContent`)
    await cell(0, 'English').fill('uno')
    const file = await savedFile(app, async () => {
      await button('Export').click()
      release()
    })
    expect(readTermRows(file.content)).toEqual(terms([['一', 'uno']]))

    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await go('#/text-translate')
    await until(() => expect(stored('末')).toContainEqual(['提单', 'Bill of lading']))
  })

  it('stores what was typed last when the application ends, whatever is being asked', async () => {
    await openBase('终', [['一', 'one']])
    const release = app.service.hold(`${PATH}updateHotwordContent`)
    await cell(0, 'English').fill('uno')
    const translate = app.service.speechCloud.hold('textTrans')
    await button('Add Term Pair').click()
    for (const word of ['一', '提单']) {
      await page.keyboard.type(word)
      await page.keyboard.press('Enter')
    }
    translate()
    await button('Replace').waitFor()
    await app.shell.quit()
    release()
    await app.exited
    expect(stored('终')).toEqual([
      ['一', 'uno'],
      ['提单', 'Bill of lading'],
    ])
    await app.restart()
    page = await app.window('main')
  })

  it('shows a term that was stored although its answer got lost', async () => {
    await openBase('断', [])
    app.service.next(`${PATH}addHotwordContent`, { drop: 'after' })
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await page.keyboard.press('Enter')
    await message('Network error')
    await cell(0, 'Chinese').fill('提单')
    await page.keyboard.press('Enter')
    await page.getByText('1/ 100').waitFor()
    expect(await cell(0, 'Chinese').inputValue()).toBe('提单')
    expect(stored('断')).toHaveLength(1)
  })

  it('gives the list what was typed last, to be counted and exported, and names there what is lost', async () => {
    await openBase('列', [['一', 'one']])
    const inList = async (action: string) => {
      await page.getByRole('row', { name: '列' }).getByRole('button').last().click()
      await page.getByRole('menuitem', { name: action }).click()
    }
    const release = app.service.hold(`${PATH}addHotwordContent`)
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await button('Back').click()
    const file = await savedFile(app, async () => {
      await inList('Export')
      release()
    })
    expect(readTermRows(file.content)).toHaveLength(2)
    await page.getByText('2/100').waitFor()

    await button('列').click()
    app.service.next(`${PATH}addHotwordContent`, { drop: 'before' })
    await button('Add Term Pair').click()
    await page.keyboard.type('合同')
    await button('Back').click()
    await message('合同: Network error')
    await inList('Delete')
    await button('Confirm Deletion').click()
    await message('Deletion Successful')
  })

  it('says in plain words that its workbook has no place on the disk', async () => {
    await openBase('盘', [['一', 'one']])
    rmSync(app.downloads, { recursive: true, force: true })
    writeFileSync(app.downloads, 'no folder')
    await button('Export').click()
    await message('Download failed, please try again')
    rmSync(app.downloads)
  })

  it('is closed, and no longer exported, before another user sees it', async () => {
    await openBase('我的', [['一', 'one']])
    const answer = app.service.hold(`${PATH}exportHotwordBase`)
    await button('Export').click()
    const refuse = app.service.hold(`${PATH}updateHotwordBase`, { code: '610016' })
    await button('Rename').click()
    const name = page.getByRole('textbox', { name: 'Rename' })
    await name.fill('他的')
    // An input method's own key: it gives up a word.
    await name.dispatchEvent('keydown', { code: 'Escape', key: 'Process', isComposing: true })
    await button('Confirm').click()
    await until(() => expect(app.service.requests(`${PATH}updateHotwordBase`)).toHaveLength(1))
    const phone = '13800000059'
    const next = app.service.accounts.signIn(phone).userid
    app.service.termbases.add(next, '别人的', [])
    await signIn(app, page, phone)
    await button('别人的').waitFor()
    expect(await page.getByText('我的').count()).toBe(0)
    answer()
    refuse()
    await page.waitForTimeout(1000)
    expect(await page.getByText('Duplicate Name').count()).toBe(0)
    expect(existsSync(join(app.downloads, '我的.xlsx'))).toBe(false)
  })

  it('asks before a new term takes the place of one that the search hides', async () => {
    await openBase('查', [
      ['提单', 'B/L'],
      ['合同', 'contract'],
    ])
    await page.getByPlaceholder('Enter Search Content').fill('contract')
    await page.keyboard.press('Enter')
    await until(async () => expect(await cell(1, 'Chinese').count()).toBe(0))
    await button('Add Term Pair').click()
    await page.keyboard.type('提单')
    await page.keyboard.press('Enter')
    await button('Replace').click()
    await until(() => expect(stored('查')?.[0]).toEqual(['提单', 'Bill of lading']))
    expect(stored('查')).toHaveLength(2)
  })

  it('deletes only the ticked terms that are seen', async () => {
    await openBase('删', [
      ['一', 'one'],
      ['二', 'two'],
      ['三', 'three'],
    ])
    await tick('一')
    await page.getByPlaceholder('Enter Search Content').fill('t')
    await page.keyboard.press('Enter')
    await until(async () => expect(await cell(2, 'Chinese').count()).toBe(0))
    await tick('二')
    await button('Delete').click()
    const release = app.service.hold(`${PATH}batchDeleteHotwordContent`)
    await button('Confirm Deletion').click()
    await until(() =>
      expect(app.service.requests(`${PATH}batchDeleteHotwordContent`)).toHaveLength(1),
    )
    await page.keyboard.press('Escape')
    release()
    await message('Deletion Successful')
    await until(async () => expect(await cell(1, 'Chinese').count()).toBe(0))
    expect(stored('删')).toEqual([
      ['一', 'one'],
      ['三', 'three'],
    ])
  })

  it('shows what the service has when the user gives up after a lost answer', async () => {
    await openBase('旧名', [
      ['一', 'one'],
      ['二', 'two'],
    ])
    app.service.next(`${PATH}updateHotwordBase`, { drop: 'after' })
    await button('Rename').click()
    await page.getByRole('textbox', { name: 'Rename' }).fill('新名')
    await button('Confirm').click()
    await message('Network error')
    await button('Cancel').click()
    await page.getByRole('heading', { name: '新名' }).waitFor()

    app.service.next(`${PATH}batchDeleteHotwordContent`, { drop: 'after' })
    await tick('一')
    await button('Delete').click()
    await button('Confirm Deletion').click()
    await until(() => expect(stored('新名')).toHaveLength(1))
    await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
    await until(async () => expect(await cell(0, 'Chinese').inputValue()).toBe('二'))
  })

  it('says so when somebody else has filled, frozen or deleted the termbase', async () => {
    const base = await openBase('共', [['一', 'one']])
    const edit = async (text: string) => {
      await cell(0, 'English').fill(text)
      await page.keyboard.press('Enter')
    }
    await button('Add Term Pair').click()
    base.terms.push(
      ...Array.from({ length: 99 }, (_, at) => ({
        contentId: `${at}`,
        srcText: `${at}`,
        targetText: '',
      })),
    )
    await page.keyboard.type('提单')
    await page.keyboard.press('Enter')
    await message('Only 100 term pairs')
    expect(await cell(1, 'Chinese').inputValue()).toBe('提单')

    base.kind = 'frozen'
    await edit('uno')
    await message('This termbase is frozen')
    expect(await cell(0, 'English').inputValue()).toBe('one')
    expect(await cell(0, 'English').isEditable()).toBe(false)
    await button('Back').click()
    await message('Termbase Name')
  })
})
