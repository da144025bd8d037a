import { rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { makeDocx } from '../service/documents/office'
import { makePdf, textOfPdf } from '../service/documents/pdf'
import { type App, launch } from './app'
import { chooseFiles } from './chosen-files'
import { logInAsAsked } from './login-dialog'
import { signIn, startAfresh, store } from './page-stores'
import { savedFile } from './saved-file'
import { until } from './until'

let app: App
let page: Page
let number = 30

beforeAll(async () => {
  app = await launch()
  await (await app.window('main')).clock.install()
})
afterAll(() => app.close())

beforeEach(async () => {
  app.service.reset()
  page = await app.window('main')
  await signIn(app, page, `138000000${number++}`)
})
afterEach(() => startAfresh(page))

/** The service is done with its work, and the page asks for it again. */
async function passTime() {
  await app.service.documents.pass(60_000)
  await page.clock.fastForward(10_000)
}

interface GivenFile {
  name: string
  content?: Buffer
  size?: number
  type?: string
}

const open = (path: string) => page.evaluate(path => location.assign(`#${path}`), path)
const area = () => page.locator('.upload-area:visible')
const button = (name: string) => page.getByRole('button', { name, exact: true })
const message = (text: string) => page.getByText(text).first().waitFor()

/** Drops files as the system does, all at once. */
const drop = (files: GivenFile[], target = area()) =>
  target.evaluate(
    (area, files) => {
      const dataTransfer = new DataTransfer()
      for (const { name, base64, size, type } of files) {
        const bytes = base64 ? Uint8Array.fromBase64(base64) : new Uint8Array(size)
        dataTransfer.items.add(new File([bytes], name, { type }))
      }
      for (const type of ['dragenter', 'dragover', 'drop']) {
        area.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
      }
    },
    files.map(({ name, content, size = 10, type = '' }) => ({
      name,
      base64: content?.toString('base64') ?? '',
      size,
      type,
    })),
  )

/** A PDF whose pages say where they come from. */
const marked = (name: string, pages: number) =>
  makePdf(Array.from({ length: pages }, (_, place) => `${name}${place + 1}`))

async function choosePair() {
  await page.getByRole('button', { name: 'Swap languages' }).click()
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  await page.getByRole('menuitemradio', { name: 'English', exact: true }).click()
  await page.getByRole('button', { name: 'Swap languages' }).click()
}

describe('documents', () => {
  it('wait for one login when they are dropped signed out, and go on in their order', async () => {
    const user = await store<{ logout(): Promise<void> }>(page, 'userLogin')
    await user.evaluate(user => user.logout())
    const names = ['first.docx', 'second.docx', 'third.docx']
    await drop(
      names.map(name => ({ name, content: makeDocx(['Hello']) })),
      page.locator('.doc-trans-entry'),
    )
    await page.getByRole('dialog').waitFor()
    expect(await page.getByRole('dialog').count()).toBe(1)
    const phone = '13800000099'
    await page.getByRole('dialog').getByRole('checkbox').check()
    await page.getByRole('textbox', { name: 'Cellphone number' }).fill(phone)
    await button('Send').click()
    await page.getByText(/Send it again/).waitFor()
    await page
      .getByRole('textbox', { name: 'Verification code' })
      .fill(app.service.accounts.code(phone))
    await page.keyboard.press('Enter')
    await until(async () => expect(await page.getByText('Uploaded').count()).toBe(3))
    expect(await page.getByRole('row').allInnerTexts()).toEqual([
      expect.stringContaining('Name'),
      ...names.map(name => expect.stringContaining(name)),
    ])
  })

  it('each get their answer when too many and unfit ones come at once', async () => {
    await open('/doc-translate')
    const fine = { content: makeDocx(['Hello']) }
    await drop([
      { name: 'a folder', size: 0 },
      { name: 'large.pdf', size: 21 * 1024 * 1024 },
      { name: 'picture.pdf', content: Buffer.from('\x89PNG'), type: 'application/pdf' },
      ...['1', '2', '3', '4', '5', '6', '7'].map(name => ({ name: `${name}.DOCX`, ...fine })),
    ])
    await message('Unsupported File Format')
    expect(await page.getByRole('row').count()).toBe(6)
    await page.getByText('Upload failed').waitFor()
    await message("Each file can't exceed 20MB")
    await message('Maximum uploads: 5 Files')
    const types = app.service
      .requests('/business/v1/doc/upload')
      .map(({ data }) => (data as { texts: [string, string][] }).texts[0]?.[1])
    expect(types.toSorted()).toEqual(['docx', 'docx', 'docx', 'docx', 'pdf'])
  })

  it('leave the list when they have changed or gone on the disk before their upload', async () => {
    await open('/doc-translate')
    const paths = ['a', 'b', 'changed', 'gone'].map(name => join(app.userData, `${name}.docx`))
    for (const path of paths) {
      writeFileSync(path, makeDocx(['Hello']))
      // The browser takes changes within a second for none.
      utimesSync(path, 1e9, 1e9)
    }
    const release = app.service.hold('/business/v1/doc/upload', {}, 2)
    await chooseFiles(page, paths, '.upload-area')
    await until(() => expect(app.service.requests('/business/v1/doc/upload')).toHaveLength(2))
    writeFileSync(paths[2]!, makeDocx(['Hello again']))
    rmSync(paths[3]!)
    release()
    await message('changed.docx: No Valid Data Extracted. Please upload the file again')
    await message('gone.docx: No Valid Data Extracted. Please upload the file again')
    await until(async () => expect(await page.getByText('Uploaded').count()).toBe(2))
    expect(await page.getByText('Upload failed').count()).toBe(0)
  })

  it('leave a termbase behind with the account that it belongs to', async () => {
    const user = await store<{ logout(): void; expire(): void }>(page, 'userLogin')
    await user.evaluate(user => user.logout())
    await open('/doc-translate')
    for (const account of ['Enterprise', 'Personal'] as const) {
      await drop([{ name: `${account}.docx`, content: makeDocx(['你好']) }])
      await logInAsAsked(page, '13800000003', account)
      const row = page.getByRole('row', { name: `${account}.docx` })
      await row.getByText('Uploaded').waitFor()
      if (account === 'Personal') continue
      await choosePair()
      await button('Null').click()
      await page.getByRole('menuitemradio', { name: '产品名称' }).click()
      await button('产品名称').waitFor()
      await user.evaluate(user => user.expire())
    }
    await button('Null').waitFor()
    await button('Translate').click()
    await page.getByText('View more records in').waitFor()
    const [submission] = app.service.requests('/business/v1/doc/submit')
    expect(submission?.data).not.toHaveProperty('hotwordBaseId')
  })

  it('wait for the return of an expired login, but not for the other account of their user', async () => {
    const user = await store<{ logout(): void; expire(): void }>(page, 'userLogin')
    await user.evaluate(user => user.logout())
    await open('/doc-translate')
    const visits = [
      ['Enterprise', 'first.docx', ['first.docx']],
      ['Enterprise', 'second.docx', ['first.docx', 'second.docx']],
      ['Personal', 'third.docx', ['third.docx']],
    ] as const
    for (const [account, name, listed] of visits) {
      await drop([{ name, content: makeDocx(['Hello']) }])
      await logInAsAsked(page, '13800000003', account)
      await page.getByRole('row', { name }).getByText('Uploaded').waitFor()
      expect(await page.getByRole('row').allInnerTexts()).toEqual([
        expect.stringContaining('Name'),
        ...listed.map(name => expect.stringContaining(name)),
      ])
      await user.evaluate(user => user.expire())
    }
  })

  it('are translated, and saved under their own name as the service has them', async () => {
    await open('/doc-translate')
    await drop([{ name: 'Weather report.docx', content: makeDocx(['今天天气很好']) }])
    await page.getByText('Uploaded').waitFor()
    await choosePair()
    await button('Translate').click()
    await page.getByText('View more records in').waitFor()
    await passTime()
    const download = button('Download')
    await download.waitFor()
    const { name, content } = await savedFile(app, () => download.click())
    expect(name).toBe('Weather report.docx')
    const text = strFromU8(unzipSync(content)['word/document.xml']!)
    expect(text).toContain('Today weather very good')
  })

  it('wait for the termbase that was chosen just before', async () => {
    const { userid } = app.service.accounts.signIn(`138000000${number - 1}`)
    const { baseId } = app.service.termbases.add(userid, 'Weather', [])
    await open('/doc-translate')
    await drop([{ name: 'a.docx', content: makeDocx(['你好']) }])
    await page.getByText('Uploaded').waitFor()
    await choosePair()
    const release = app.service.hold('/business/v1/doc/queryHotwordBase')
    await button('Null').click()
    await page.getByRole('menuitemradio', { name: 'Weather' }).click()
    await button('Translate').click()
    release()
    await page.getByText('View more records in').waitFor()
    const [submission] = app.service.requests('/business/v1/doc/submit')
    expect(submission?.data).toMatchObject({ hotwordBaseId: `${baseId}` })
    await passTime()
  })

  it('are among the records at once when the answer to their submission is lost', async () => {
    await open('/doc-translate')
    await drop([{ name: 'a.docx', content: makeDocx(['你好']) }])
    await page.getByText('Uploaded').waitFor()
    await choosePair()
    app.service.next('/business/v1/doc/submit', { drop: 'after' })
    await button('Translate').click()
    await page.getByRole('tab', { name: 'Record (1)' }).waitFor()
    await passTime()
  })

  it('say why they failed, were refused or are gone', async () => {
    await open('/doc-translate')
    await drop([{ name: 'a.docx', content: makeDocx(['你好']) }])
    await page.getByText('Uploaded').waitFor()
    await choosePair()
    app.service.documents.failNext()
    await button('Translate').click()
    await page.getByText('View more records in').waitFor()
    await passTime()
    await page.getByText('Translation failed').waitFor()

    const refused = { recordId: '1', failedCode: '100004', failedReason: '' }
    app.service.next('/business/v1/doc/submit', { code: '000000', data: [refused] })
    await button('Retry').click()
    await message('Too many attempts')
    // Nobody has read that within a double click.
    await page.waitForTimeout(500)
    await button('Retry').click()
    await until(() => expect(app.service.requests('/business/v1/doc/submit')).toHaveLength(3))
    await passTime()
    await button('Download').waitFor()

    app.service.next('/business/v1/webDocRecordDetail', { code: '408011' })
    await button('Download').click()
    await message('Data not found.')
  })
})

it.each([
  ['/doc-translate', 'Record', 'No Data', '/business/v1/webDocRecordList'],
  ['/format-convert', 'Records', 'No Records', '/business/v1/doc/convert/list'],
])('%s calls its list empty only when the service has said so', async (path, tab, empty, list) => {
  const release = app.service.hold(list, { status: 500 }, Infinity)
  await open(path)
  await page.locator('main header').getByText(tab, { exact: true }).click()
  await page.locator('main .loading-ring').waitFor()
  expect(await page.getByText(empty).count()).toBe(0)
  release()
  await page.getByText('Data loading failed').waitFor()
  app.service.reset()
  await button('Retry').click()
  await message(empty)
})

describe('a translated document', () => {
  beforeEach(async () => {
    await open('/doc-translate')
    await drop([{ name: 'a.docx', content: makeDocx(['你好']) }])
    await page.getByText('Uploaded').waitFor()
    await choosePair()
    app.service.documents.failNext()
    await button('Translate').click()
    await page.getByText('View more records in').waitFor()
    await passTime()
    await page.getByText('Translation failed').waitFor()
  })

  it('is tried again, and deleted, once by a double click', async () => {
    const submissions = () => app.service.requests('/business/v1/doc/submit').length
    const refused = { recordId: '1', failedCode: '100004', failedReason: '' }
    const answer = { code: '000000', data: [refused] }
    const release = app.service.hold('/business/v1/doc/submit', answer, 2)
    await button('Retry').dblclick({ delay: 50 })
    release()
    await message('Too many attempts')
    expect(submissions()).toBe(2)
    await page.waitForTimeout(600)
    await button('Delete').dblclick({ delay: 50 })
    await message('No Data')
    expect(app.service.requests('/business/v1/deleteRecordById')).toHaveLength(1)
  })

  it('is not shown to the user who signs in next', async () => {
    await signIn(app, page, `138000000${number++}`)
    await message('No Data')
  })
})

async function mergePages(task: () => Promise<unknown>) {
  await task()
  await button('Download').waitFor()
  return savedFile(app, () => button('Download').first().click())
}

/** Leaves the mouse button pressed. */
async function dragSecondToTop() {
  const handles = page.locator('.drag-handle')
  const [from, to] = await Promise.all([handles.nth(1).boundingBox(), handles.nth(0).boundingBox()])
  await page.mouse.move(from!.x + 10, from!.y + 10)
  await page.mouse.down()
  await page.mouse.move(to!.x + 10, to!.y + 30, { steps: 5 })
  await page.mouse.move(to!.x + 10, to!.y + 2, { steps: 5 })
}

describe('PDF tools', () => {
  it('merge the chosen pages in the order to which the files were dragged', async () => {
    await open('/format-convert')
    await page.getByRole('tab', { name: 'PDF Merge' }).click()
    const upload = '/business/v1/doc/convert/upload'
    app.service.next(upload, {}, 2)
    const release = app.service.hold(upload, { code: '400010' })
    await drop([
      { name: 'a.pdf', content: await marked('a', 3) },
      { name: 'b.pdf', content: await marked('b', 2) },
      { name: 'c.pdf', content: await marked('c', 1) },
    ])
    await until(async () => expect(await page.getByText('Uploaded').count()).toBe(2))
    const fields = page.getByRole('article').locator('input[type=text]')
    await fields.nth(0).fill('2')
    await fields.nth(3).fill('1')

    const order = async () =>
      (await page.getByRole('article').allInnerTexts()).map(text => text.trim().slice(0, 5))
    // The service refuses the third file while the second one is dragged.
    await dragSecondToTop()
    release()
    await message('must not exceed 1000 pages')
    await page.mouse.up()
    expect(await order()).toEqual(['a.pdf', 'b.pdf'])
    await dragSecondToTop()
    await page.keyboard.press('Escape')
    await page.mouse.up()
    expect(await order()).toEqual(['a.pdf', 'b.pdf'])
    // Let go above the list, a file returns, and the next click arrives.
    const { x, y } = (await page.locator('.drag-handle').first().boundingBox())!
    await page.mouse.move(x + 10, y + 10)
    await page.mouse.down()
    await page.mouse.move(x + 10, y - 60, { steps: 5 })
    await page.mouse.up()
    expect(await order()).toEqual(['a.pdf', 'b.pdf'])
    await page.getByRole('checkbox', { name: 'a.pdf' }).setChecked(false, { force: true })
    await page.getByRole('checkbox', { name: 'a.pdf' }).setChecked(true, { force: true })
    // On a busy machine the list may still be moving back.
    await until(async () => {
      await dragSecondToTop()
      await page.mouse.up()
      await expect.poll(order, { timeout: 1000 }).toEqual(['b.pdf', 'a.pdf'])
    })
    await button('Drag to sort').first().press('ArrowDown')
    await expect.poll(order).toEqual(['a.pdf', 'b.pdf'])
    await page.keyboard.press('ArrowUp')
    await expect.poll(order).toEqual(['b.pdf', 'a.pdf'])

    await button('Merge').click()
    const { name, content } = await mergePages(async () => {
      await page.getByText('retained for 7 days').waitFor()
      await passTime()
      await button('Back').click()
      await page.locator('main').getByRole('button', { name: 'Records' }).click()
    })
    expect(name).toBe('b.pdf')
    expect(await textOfPdf(content)).toEqual(['b1', 'a2', 'a3'])
  })

  it('split by ranges, and keep the files that were not sent', async () => {
    await open('/format-convert')
    await page.getByRole('tab', { name: 'PDF Split' }).click()
    await drop([{ name: 'long.pdf', content: await marked('p', 6) }])
    await page.getByText('Uploaded').waitFor()
    await page.getByRole('combobox').press('Enter')
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')
    await page.getByRole('textbox', { name: 'Page range' }).fill('1-3,5')

    const release = app.service.hold('/business/v1/doc/split/submit')
    await button('Split').click()
    await until(() => expect(app.service.requests('/business/v1/doc/split/submit')).toHaveLength(1))
    await drop([{ name: 'late.pdf', content: await marked('l', 1) }])
    await page.getByRole('article').getByText('late.pdf').waitFor()
    release()
    const { content } = await mergePages(async () => {
      await page.getByText('retained for 7 days').waitFor()
      await passTime()
      await button('Back').click()
      expect(await page.getByRole('article').allInnerTexts()).toEqual([
        expect.stringContaining('late.pdf'),
      ])
      await page.locator('main').getByRole('button', { name: 'Records' }).click()
    })
    const parts = Object.entries(unzipSync(content))
    const texts = parts.map(async ([name, bytes]) => [name, await textOfPdf(Buffer.from(bytes))])
    expect(await Promise.all(texts)).toEqual([
      ['long_1-3.pdf', ['p1', 'p2', 'p3']],
      ['long_5-5.pdf', ['p5']],
    ])
  })

  it('ask for a login that has expired before files are picked or handed over', async () => {
    await open('/format-convert')
    await page.getByRole('tab', { name: 'PDF Merge' }).click()
    const content = await marked('a', 1)
    await drop(['a.pdf', 'b.pdf'].map(name => ({ name, content })))
    await until(async () => expect(await page.getByText('Uploaded').count()).toBe(2))
    const user = await store<{ expire(): void }>(page, 'userLogin')
    await user.evaluate(user => user.expire())
    let choices = 0
    page.on('filechooser', () => choices++)
    for (const name of ['Click/Drag to upload', 'Merge']) {
      await button(name).click()
      await page.getByRole('dialog').waitFor()
      await page.keyboard.press('Escape')
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    }
    expect(choices).toBe(0)
  })

  it('forget the records of a user who signs out while they load', async () => {
    const path = '/business/v1/doc/convert/list'
    const release = app.service.hold(path)
    const ended = page.waitForEvent('requestfailed', request => request.url().endsWith(path))
    await open('/format-convert')
    const lists = () => app.service.requests(path).length
    await until(() => expect(lists()).toBe(1))
    const user = await store<{ logout(): Promise<void> }>(page, 'userLogin')
    await user.evaluate(user => user.logout())
    await ended
    release()
    await page.locator('main').getByRole('button', { name: 'Records' }).click()
    await message('No Records')
    expect(lists()).toBe(1)
  })
})
