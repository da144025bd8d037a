import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { signIn, startAfresh, store } from './page-stores'
import { until } from './until'

const API = '/business/v1'

let app: App
let page: Page
let userid: string
let number = 40

beforeAll(async () => {
  app = await launch()
  page = await app.window('main')
})
afterAll(() => app.close())

beforeEach(async () => {
  app.service.reset()
  await startAfresh(page)
  const phone = `138000001${number++}`
  await signIn(app, page, phone)
  userid = app.service.accounts.signIn(phone).userid
})

const card = (text: string) => page.locator('.card', { has: page.getByText(text, { exact: true }) })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const message = (text: string) => page.getByText(text).first().waitFor()

/** Records named "1", "2" and so on, the first one on top. */
function addRecords(count: number, more: object = {}, scene = 'text') {
  const ids: string[] = []
  for (let place = count; place > 0; place--) {
    const content = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN', srcText: `${place}`, ...more }
    ids.unshift(app.service.records.add(userid, content, scene))
  }
  return ids
}

async function open(query = '') {
  await page.evaluate(query => location.assign(`#/data-center${query}`), query)
  await page.locator('.data-center-page').waitFor()
  await page.locator('.skeleton').waitFor({ state: 'detached' })
}

/** Leaves the library and comes back. */
async function reopen(query?: string) {
  await page.evaluate(() => location.assign('#/text-translate'))
  await page.locator('.data-center-page').waitFor({ state: 'detached' })
  await open(query)
}

const query = () =>
  page.evaluate(() => Object.fromEntries(new URLSearchParams(location.hash.split('?')[1])))
const asked = (name: string) =>
  app.service.requests(`${API}/${name}`).map(({ data }) => data as Record<string, unknown>)

/** The texts of the cards that are drawn now, row by row. */
const shown = () =>
  page
    .locator('.waterfall .cell')
    .evaluateAll(cells =>
      cells
        .map(cell => ({ top: cell.getBoundingClientRect().top, text: cell.querySelector('.line') }))
        .map(({ text }) => text?.textContent ?? ''),
    )

describe('the list', () => {
  it('loads each record once while it is scrolled, and then says that it ends', async () => {
    addRecords(130)
    await open()
    const seen = new Set<string>()
    await page.mouse.move(600, 400)
    const end = page.getByText('End of Page')
    for (let turns = 0; turns < 500 && !(await end.isVisible()); turns++) {
      for (const text of await shown()) seen.add(text)
      await page.mouse.wheel(0, 500)
      await page.waitForTimeout(50)
    }
    for (const text of await shown()) seen.add(text)
    expect(seen.size).toBe(130)
    const before = asked('webRecordList')
    const cursors = before.map(({ recordId }) => recordId)
    expect(new Set(cursors).size).toBe(cursors.length)
    await page.mouse.wheel(0, -500)
    await page.mouse.wheel(0, 1500)
    await page.waitForTimeout(400)
    expect(asked('webRecordList')).toHaveLength(before.length)
  })

  it('goes on when its end was reached during a slow change', async () => {
    addRecords(130)
    await open()
    const release = app.service.hold(`${API}/createFavorRecord`)
    await card('1').getByRole('button', { name: 'Bookmark' }).click()
    await page.locator('.px-page-container').evaluate(container => {
      container.scrollTop = container.scrollHeight
    })
    release()
    await message('Bookmarked')
    await until(() => expect(asked('webRecordList').length).toBeGreaterThan(1))

    // What is searched anew begins at its top.
    await button('Refresh').click()
    await card('1').waitFor()
    const offset = page.locator('.px-page-container').evaluate(({ scrollTop }) => scrollTop)
    expect(await offset).toBe(0)
  })

  it('takes the open menu of a filter away as soon as it moves', async () => {
    addRecords(30)
    await open()
    await page.getByRole('combobox').first().click()
    await page.getByRole('option', { name: 'Last Week' }).waitFor()
    await page.mouse.move(400, 400)
    await page.mouse.wheel(0, 3)
    await page.getByRole('option').first().waitFor({ state: 'detached' })
  })

  it('fills a very tall window, and fills up again without gaps or doubles when records go', async () => {
    addRecords(130)
    await open()
    await page.setViewportSize({ width: 1000, height: 9000 })
    try {
      await until(async () => expect(await shown()).toHaveLength(130))
      for (const text of ['1', '2', '60', '130']) {
        await card(text).hover()
        await card(text).getByRole('checkbox').check()
      }
      await button('Delete').click()
      await button('Confirm Deletion').click()
      await message('Deletion Successful')
      await until(async () => {
        const texts = await shown()
        expect(texts).toHaveLength(126)
        expect(new Set(texts).size).toBe(126)
      })
      await page.locator('.edit-footer').waitFor({ state: 'hidden' })
    } finally {
      await page.setViewportSize({ width: 1000, height: 640 })
    }
  })

  it('holds interpretations with the earbuds and their bookmarks, in smaller pages', async () => {
    const name = (place: number) => ({ title: `${place}`, type: 3 })
    for (let place = 45; place > 0; place--) addRecords(1, name(place), 'simul')
    await page.setViewportSize({ width: 1000, height: 9000 })
    try {
      await open('?type=ai-simul')
      await until(async () => expect(await page.locator('.card').count()).toBe(45))
      expect(asked('querySimulRecordList')[0]).toMatchObject({ pageSize: 40, type: [3] })
      // While it still asks for a further page, the list takes no other order.
      const library = await store<{ hasMore: boolean }>(page, 'data-center')
      await until(async () => expect(await library.evaluate(({ hasMore }) => hasMore)).toBe(false))
      await card('2').getByRole('button', { name: 'Bookmark' }).click()
      await message('Bookmarked')
      await reopen('?type=ai-simul&listType=collect')
      await until(async () => expect(await page.locator('.card').count()).toBe(1))
    } finally {
      await page.setViewportSize({ width: 1000, height: 640 })
    }
  })

  it('never shows a slow old search under a new filter, and keeps the address in step', async () => {
    addRecords(3)
    addRecords(1, { title: 'A talk', simulDesc: 'About rivers' }, 'simul')
    await open()
    const release = app.service.hold(`${API}/webDocRecordList`)
    await page.locator('.types').getByText('Document').click()
    await until(() => expect(asked('webDocRecordList')).toHaveLength(1))
    await button('Immersive Translation').click()
    await card('A talk').waitFor()
    release()
    await page.waitForTimeout(300)
    expect(await page.locator('.card').count()).toBe(1)
    expect(await query()).toMatchObject({ platform: 'web', type: 'simul', timeFilter: 'all' })

    // A text that was not searched for with Enter goes when another filter changes.
    const box = page.getByPlaceholder('Enter Search Content')
    await box.fill('river')
    await box.press('Enter')
    await until(async () => expect(await query()).toMatchObject({ searchKey: 'river' }))
    expect(asked('webSimulRecordList').at(-1)).toMatchObject({ searchKey: 'river' })
    await box.fill('rivers and lakes')
    await page.getByRole('combobox').first().click()
    await page.getByRole('option', { name: 'Last Week' }).click()
    await until(() =>
      expect(asked('webSimulRecordList').at(-1)).toMatchObject({
        searchKey: '',
        createTimeStart: expect.stringMatching(/^\d{13}$/),
      }),
    )
    expect(await box.inputValue()).toBe('')
    const address = await query()
    await page.locator('.side-bar').getByText('Records').click()
    await page.waitForTimeout(300)
    expect(await query()).toEqual(address)
  })

  it('searches as soon as the first device is known, with the tabs of its model', async () => {
    const devices = [
      { productName: 'Vessla A5', deviceId: 'five-1' },
      { productName: 'A kettle', deviceId: 'kettle-1' },
      { productName: 'Vessla A2', deviceId: 'two-1' },
    ]
    app.service.records.bindDevices(userid, devices)
    addRecords(2, { deviceId: 'five-1' }, 'fyj_voice')
    addRecords(1, { deviceId: 'two-1' }, 'fyj_voice')
    const release = app.service.hold(`${API}/user/queryTransDeviceList`)
    await open('?platform=app&type=audio')
    await page.getByRole('tab', { name: 'Hardware' }).click()
    release()
    await until(async () => expect(await page.locator('.card').count()).toBe(2))
    expect(await query()).toMatchObject({ type: 'fyj_voice', activeDevice: 'Vessla A4 five-1' })
    expect(asked('webFyjVoiceRecordList').at(-1)).toMatchObject({ deviceId: 'five-1' })
    await button('Group').waitFor()
    await page.getByRole('combobox').first().click()
    expect(await page.getByRole('option').count()).toBe(2)
    await page.getByRole('option', { name: 'two-1' }).click()
    await until(async () => expect(await page.locator('.card').count()).toBe(1))
    expect(await button('Group').count()).toBe(0)
  })
})

describe('what did not load', () => {
  const failure = 'Data loading failed. Please retry'

  it('is drawn as failed, and comes when it is asked for again', async () => {
    addRecords(61)
    app.service.next(`${API}/webRecordList`, { code: '500000' })
    await open()
    await message(failure)
    expect(await page.getByText('No Records').count()).toBe(0)

    await page.setViewportSize({ width: 1000, height: 9000 })
    try {
      app.service.next(`${API}/webRecordList`, {})
      app.service.next(`${API}/webRecordList`, { drop: 'before' })
      await button('Retry').click()
      await card('60').waitFor()
      await message(failure)
      await button('Retry').click()
      await card('61').waitFor()
    } finally {
      await page.setViewportSize({ width: 1000, height: 640 })
    }
  })

  it('may be the list of devices', async () => {
    app.service.records.bindDevices(userid, [{ productName: 'Vessla A5', deviceId: 'five-1' }])
    addRecords(2, { deviceId: 'five-1' }, 'fyj_voice')
    app.service.next(`${API}/user/queryTransDeviceList`, { code: '500000' })
    await open()
    await page.getByRole('tab', { name: 'Hardware' }).click()
    await button('Retry').click()
    await card('2').waitFor()
  })
})

interface Library {
  recordList: object[]
  currentState: { loading: boolean }
  collectItem(record: object): Promise<string>
}

describe('a bookmark', () => {
  const star = (text: string, name: string) => card(text).getByRole('button', { name, exact: true })

  it('survives a reload, and so does a deletion', async () => {
    addRecords(3)
    await open()
    await star('2', 'Bookmark').click()
    await message('Bookmarked')
    await card('3').getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await button('Confirm Deletion').click()
    await message('Deletion Successful')
    await reopen()
    await star('2', 'Unbookmark').waitFor()
    expect(await shown()).toEqual(['1', '2'])
    await reopen('?listType=collect')
    expect(await shown()).toEqual(['2'])
    await star('2', 'Unbookmark').click()
    await page.getByRole('dialog').getByRole('button', { name: 'Unbookmark' }).click()
    await page.getByText('No Records').waitFor()
  })

  it('of a photo stands beside those of its sentences', async () => {
    const ocrText = ['Noodles', 'Tea'].map((srcText, place) => ({ seq: place + 1, srcText }))
    addRecords(1, { ocrText, srcText: undefined, title: 'Menu' }, 'ocr')
    await open()
    await button('Bookmark').click()
    await message('Bookmarked')
    const library = await store<Library>(page, 'data-center')
    // A second click within 200 ms counts as a double click.
    await page.waitForTimeout(300)
    const outcome = await library.evaluate(({ recordList: [photo], collectItem }) =>
      collectItem({ ...photo, seq: 2 }),
    )
    expect(outcome).toBe('done')
    await reopen('?listType=collect')
    expect(await page.locator('.card').count()).toBe(2)
    await star('Tea', 'Unbookmark').click()
    await page.getByRole('dialog').getByRole('button', { name: 'Unbookmark' }).click()
    await card('Tea').waitFor({ state: 'detached' })
    expect(await page.locator('.card').count()).toBe(1)
  })

  it('that is taken back is the one that is shown, of several in one photo', async () => {
    const ocrText = ['Noodles', 'Tea'].map((srcText, place) => ({ seq: place + 1, srcText }))
    addRecords(1, { ocrText, srcText: undefined, title: 'Menu' }, 'ocr')
    await open()
    const library = await store<Library>(page, 'data-center')
    for (const seq of [1, 2]) {
      await page.waitForTimeout(300)
      await library.evaluate(
        ({ recordList: [photo], collectItem }, seq) => collectItem({ ...photo, seq }),
        seq,
      )
    }
    await reopen('?listType=collect')
    await card('Tea').click()
    await page.locator('.record-detail-drawer').getByText('Tea').first().waitFor()
    // As while the list is being extended.
    const setLoading = (loading: boolean) =>
      library.evaluate(
        ({ currentState }, loading) => Object.assign(currentState, { loading }),
        loading,
      )
    await setLoading(true)
    await page.keyboard.press('Control+]')
    await page.locator('.record-detail-drawer').getByText('Noodles').first().waitFor()
    await setLoading(false)
    await page.locator('.record-detail-drawer').getByRole('button', { name: 'Unbookmark' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Unbookmark' }).last().click()
    await card('Noodles').waitFor({ state: 'detached' })
    await reopen('?listType=collect')
    await card('Tea').waitFor()
  })

  it.each([
    ['refused', { code: '500000' }],
    ['lost', { drop: 'before' }],
  ] as const)('that is %s shows its old state again', async (_, steer) => {
    addRecords(2)
    await open()
    const release = app.service.hold(`${API}/createFavorRecord`, steer)
    await star('1', 'Bookmark').click()
    await star('1', 'Unbookmark').waitFor()
    // Dropped, since the first one is still running.
    await star('2', 'Bookmark').click()
    release()
    await message('Network error')
    await star('1', 'Bookmark').waitFor()
    await star('2', 'Bookmark').waitFor()
    expect(asked('createFavorRecord')).toHaveLength(1)
  })
})

it('shows what is left when a deletion whose answer was lost is given up', async () => {
  addRecords(2)
  await open()
  app.service.next(`${API}/deleteRecordById`, { drop: 'after' })
  await card('1').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await button('Confirm Deletion').click()
  await message('Network error')
  await button('Cancel').click()
  await card('1').waitFor({ state: 'detached' })
  await card('2').waitFor()
})

it.each([
  ['done', {}],
  ['refused', { code: '500000' }],
  ['lost', { drop: 'before' }],
] as const)('tells the next user nothing of a deletion that was %s', async (_, steer) => {
  addRecords(1)
  await open()
  const release = app.service.hold(`${API}/deleteRecordById`, steer)
  await card('1').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const deletion = page.waitForRequest(`**${API}/deleteRecordById`)
  await button('Confirm Deletion').click()
  await deletion
  await (await store<{ logout(): void }>(page, 'userLogin')).evaluate(user => user.logout())
  await page.locator('.data-center-page').waitFor({ state: 'detached' })
  await signIn(app, page, `138000001${number++}`)
  release()
  await (await deletion).response()
  await page.waitForTimeout(300)
  expect(await page.getByRole('alert').allInnerTexts()).toEqual([])
  expect(asked('webRecordList')).toHaveLength(1)
})

function files() {
  try {
    return readdirSync(app.downloads).filter(name => !/\.(part|crdownload|tmp)$/.test(name))
  } catch {
    return []
  }
}

describe('an interpretation', () => {
  it('keeps its menu open for a pointer that leaves the card on its way there', async () => {
    addRecords(1, { title: 'A talk' }, 'simul')
    await open('?type=simul')
    await card('A talk').getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Export Simul' }).hover()
    const beside = page.getByRole('menuitem', { name: 'Export Document' })
    await beside.waitFor()
    const left = (await card('A talk').boundingBox())!.x
    const { x, y } = (await beside.boundingBox())!
    await page.mouse.move(left - 4, 300)
    // At once: the card takes its menu away after half a second elsewhere.
    await page.mouse.move(x + 10, y + 10)
    await page.waitForTimeout(700)
    expect(await beside.isVisible()).toBe(true)
    await page.mouse.move(600, 600)
    await beside.waitFor({ state: 'hidden' })
  })

  it('is saved under its title, byte for byte, whatever the title holds', async () => {
    addRecords(1, { title: '价目: spring/summer?', type: 3 }, 'simul')
    await open('?type=ai-simul')
    const host = app.service.requests().at(-1)?.headers.host
    const downloadLink = `https://${host}/files/bytes/70000/source`
    app.service.next(`${API}/exportSimulRecordText`, { code: '000000', data: { downloadLink } })
    await card('价目: spring/summer?').getByRole('button', { name: 'More' }).click()
    await page.getByText('Export Simul').hover()
    await page.getByRole('menuitem', { name: 'Export Original Audio' }).last().click()
    const name = await until(() => {
      const [name] = files()
      expect(name).toMatch(/^价目.*spring.*summer.*\.mp3$/)
      return name ?? ''
    })
    const expected = Buffer.from(Array.from({ length: 70_000 }, (_, place) => place % 251))
    await until(() => expect(readFileSync(join(app.downloads, name)).equals(expected)).toBe(true))
    expect(asked('exportSimulRecordText')).toMatchObject([{ type: 'export_source_audio_type' }])
  })
})

describe('a document', () => {
  it('is saved under the whole name that the service gives it', async () => {
    const file = { title: '价目: spring/summer.xlsx', fileType: 'xlsx', srcLang: 'zh' }
    addRecords(1, { ...file, targetLang: 'en', transStatus: 'success' }, 'doc')
    await open('?type=doc')
    const host = app.service.requests().at(-1)?.headers.host
    const excelUrl = `https://${host}/files/bytes/700/${encodeURIComponent(file.title)}`
    const data = { ...file, excelUrl }
    app.service.next(`${API}/webDocRecordDetail`, { code: '000000', data })
    await page.locator('.card').getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: 'Download Document' }).click()
    await until(() => expect(files()).toContain('价目_ spring_summer.xlsx'))
  })

  it('follows its translation; one that can not be begun again so soon says so', async () => {
    const file = { title: 'Plan.pdf', fileType: 'pdf', srcLang: 'en', targetLang: 'zh' }
    const [recordId = ''] = addRecords(1, { ...file, transStatus: 'pending' }, 'doc')
    const state = (status: string, progress: string) => ({
      code: '000000',
      data: { [recordId]: { status, progress } },
    })
    app.service.next(`${API}/doc/batchStatus`, state('running', '50'))
    app.service.next(`${API}/doc/batchStatus`, state('abnormal', '50'), Infinity)
    await open('?type=doc')
    await page.getByText('Translating').waitFor()
    await until(async () =>
      expect((await page.locator('.mask').boundingBox())?.height).toBeCloseTo(26),
    )
    await page.getByText('Translation failed').waitFor()
    const refused = [{ recordId, failedCode: '100004', failedReason: '' }]
    const release = app.service.hold(`${API}/doc/submit`, { code: '000000', data: refused })
    await button('Retry').dblclick()
    release()
    await message('Too many attempts. Try again later')
    expect(asked('doc/submit')).toHaveLength(1)
  })
})
