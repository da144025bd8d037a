/*
 * Checks the feedback and cooperation dialogs under the More menu: what they refuse, what they
 * keep and what reaches the service. All tests share one application and its page, and only the
 * service is reset between them. A dialog left open, or a draft that was kept, therefore carries
 * over into the next test. Failures are set up with `app.service.next` for a single request, so
 * that the attempt after it can succeed.
 */
import { createHash } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type App, launch } from './app'
import { chooseFiles } from './chosen-files'
import { signIn } from './page-stores'

let app: App
let page: Page

beforeAll(async () => {
  app = await launch()
  page = await app.window('main')
})
afterAll(() => app?.close())
beforeEach(() => app.service.reset())

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByRole('textbox', { name })

async function choose(item: string) {
  await button('More').click()
  await page.getByRole('menuitem', { name: item }).click()
  await page.getByRole('dialog').waitFor()
}

/**
 * Closes by Escape, without sending. A feedback draft survives this, an inquiry doesn't.
 */
const leave = async () => {
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
}

/** A picture of one colour, with noise behind it that makes up the size. */
function picture(number: number, size = 50_000) {
  const png = new PNG({ width: 8, height: 8 })
  png.data.fill(number * 25)
  // The filling repeats a line break, a zero, 255 and the number, bytes that any handling as text
  // would spoil. The small PNG then overwrites the beginning, so the picture can be shown and the
  // content still has exactly the wanted size.
  const content = Buffer.alloc(size, Buffer.from([13, 10, 0, 255, number]))
  PNG.sync.write(png).copy(content)
  return { name: `截图 ${number}.png`, mimeType: 'image/png', buffer: content }
}
const add = (...files: ReturnType<typeof picture>[]) =>
  page.getByRole('dialog').locator('input[type=file]').setInputFiles(files)
const previews = () => page.getByRole('img', { name: '截图' }).count()

it('sends feedback with nine pictures byte for byte, and keeps everything until it has arrived', async () => {
  const path = '/business/v1/support/webFeedback'
  // The limit itself is allowed: picture 9 has exactly 2,097,152 bytes and is sent, while one byte
  // more is refused.
  const largest = 2 * 1024 * 1024
  const pictures = [1, 2, 3, 4, 5, 6, 7, 8].map(number => picture(number))
  pictures.push(picture(9, largest))

  await choose('User Feedback')
  expect(await button('Submit').isDisabled()).toBe(true)
  await page.getByText('Select a feedback type').click()
  await page.getByRole('option', { name: 'Product Advice' }).click()
  // Of the 600 characters 500 are kept, so the text is cut rather than refused.
  await field('Description').fill('x'.repeat(600))
  await page.getByText('Word Limit Reached').waitFor()
  await page.getByText('500/500').waitFor()
  await field('Description').fill('第一行\n第二行')
  await add(picture(10, largest + 1))
  await page.getByText('Each image cannot exceed 2 MB.').waitFor()
  // The content is still a PNG; only the name and the type say GIF, and that is enough for a
  // refusal.
  await add({ ...picture(0), name: 'a.gif', mimeType: 'image/gif' })
  await page.getByText('Only JPG and PNG formats are supported.').waitFor()
  // Ten pictures arrive in one go. The first nine are kept and the tenth is dropped with a notice.
  await add(...pictures, picture(10))
  await page.getByText('Maximum Uploads: 9 images', { exact: true }).waitFor()
  expect(await previews()).toBe(9)

  // Fails the first attempt. Text and pictures must outlast both the error and the closing of the
  // dialog, since the second attempt sends them without choosing anything again.
  app.service.next(path, { code: '500000' })
  await button('Submit').click()
  await page.getByText('Network error').waitFor()
  await leave()
  await choose('User Feedback')
  expect(await field('Description').inputValue()).toBe('第一行\n第二行')
  expect(await previews()).toBe(9)

  await button('Submit').click()
  await page.getByText('Thank you for your feedback').waitFor()
  // Compares hashes in place of contents, so a mismatch shows two short strings and not megabytes
  // of bytes.
  const digest = (bytes?: Uint8Array) =>
    createHash('sha256')
      .update(bytes ?? '')
      .digest('hex')
  const arrived = app.service.business.userFeedback().map(({ pictures, ...feedback }) => ({
    ...feedback,
    pictures: pictures.map(({ content, ...file }) => ({ ...file, content: digest(content) })),
  }))
  // One entry only: the failed attempt has left nothing behind. The pictures must come in the
  // order they were chosen, and the line break arrives as CR LF, as form data has it.
  expect(arrived).toEqual([
    {
      type: '产品建议',
      content: '第一行\r\n第二行',
      contact: '',
      pictures: pictures.map(({ name, mimeType, buffer }) => ({
        name,
        type: mimeType,
        content: digest(buffer),
      })),
    },
  ])
  await choose('User Feedback')
  expect(await previews()).toBe(0)
  await leave()
})

it('asks again for a picture that was deleted before the feedback was sent', async () => {
  const path = join(app.userData, 'picture.png')
  writeFileSync(path, picture(1).buffer)
  await choose('User Feedback')
  await page.getByText('Select a feedback type').click()
  await page.getByRole('option', { name: 'Product Advice' }).click()
  await field('Description').fill('Words')
  // Chosen by its path on disk, unlike the pictures above, so that the file can vanish between
  // choosing and sending.
  await chooseFiles(page, [path], '.feedback-dialog')
  await page.getByRole('img', { name: 'picture.png' }).waitFor()
  rmSync(path)
  await button('Submit').click()
  await page
    .getByText('picture.png: No Valid Data Extracted. Please upload the file again')
    .waitFor()
  // The lost picture is taken out and the words stay, so the second attempt goes through without
  // it.
  expect(await page.getByRole('img', { name: 'picture.png' }).count()).toBe(0)
  await button('Submit').click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
})

it('keeps what was written for a feedback from the user who signs in next', async () => {
  await signIn(app, page, '13800000041')
  await choose('User Feedback')
  await field('Description').fill('第一行')
  await leave()
  await signIn(app, page, '13800000042')
  await choose('User Feedback')
  // Polled, as the draft of the former user may be cleared a moment after the dialog has opened.
  await expect.poll(() => field('Description').inputValue()).toBe('')
  await leave()
})

it('sends a business inquiry, and forgets one that was left', async () => {
  const path = '/business/v1/createBusinessConsult'
  await choose('Cooperation')
  await field('Enterprise Name').fill('林记茶行')
  await leave()
  await choose('Cooperation')
  expect(await field('Enterprise Name').inputValue()).toBe('')
  await field('Enterprise Name').fill('林记茶行')
  // The name alone isn't enough; the button waits for the contact information too.
  expect(await button('Confirm').isDisabled()).toBe(true)
  await field('Contact Information').fill('13800000001')

  // The connection breaks before there is an answer. The fields must keep their content, because
  // the second click sends them unchanged.
  app.service.next(path, { drop: 'before' })
  await button('Confirm').click()
  await page.getByText('Network error').waitFor()
  await button('Confirm').click()
  await page.getByText('Submission Successful').waitFor()
  // Fields that were left blank are sent as empty strings and not left out.
  expect(app.service.requests(path).at(-1)?.data).toEqual({
    company: '林记茶行',
    contactInfo: '13800000001',
    industry: '',
    interest: '',
  })
})
