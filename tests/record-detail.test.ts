import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { signIn, store } from './page-stores'
import { until } from './until'

const API = '/business/v1'

let app: App
let page: Page
let userid: string

beforeAll(async () => {
  app = await launch()
  page = await app.window('main')
  await page.clock.install()
  const phone = '13800000310'
  await signIn(app, page, phone)
  userid = app.service.accounts.signIn(phone).userid
  app.service.records.addSamples(userid)
})
afterAll(() => app.close())
beforeEach(() => app.service.reset())

const asked = (name: string) =>
  app.service.requests(`${API}/${name}`).map(({ data }) => data as Record<string, unknown>)
const drawer = () => page.locator('.record-detail')
const button = (name: string) => drawer().getByRole('button', { name, exact: true })
/** The record that a deletion would hit. */
const shownId = () => drawer().getAttribute('data-record')
const sees = (text: string | RegExp) => drawer().getByText(text).first().waitFor()

/** The service is done with its work, and the page asks for it again. */
async function passTime(area: 'records' | 'documents', time: number) {
  await app.service[area].pass(time)
  await page.clock.fastForward(10_000)
}

/** Opens a record's details from a list of its kind. */
async function open(recordId: string, query: string) {
  await page.evaluate(() => location.assign('#/text-translate'))
  await drawer().waitFor({ state: 'detached' })
  await page.evaluate(
    hash => location.assign(hash),
    `#/data-center?${query}&detailRecordId=${recordId}`,
  )
  await drawer().locator('time').getByText(/\d/).waitFor()
}

const texts = 'platform=web&type=text'
const talks = 'platform=web&type=simul'
const dialogues = 'platform=web&type=ai-simul'
const files = 'platform=web&type=doc'

it('opens from the address also when the list comes only at the second try', async () => {
  app.service.next(`${API}/webTextRecordList`, { code: '500000' })
  const opened = open('sample-0-3', texts)
  await page.locator('.waterfall').getByRole('button', { name: 'Retry' }).click()
  await opened
  expect(await shownId()).toBe('sample-0-3')
})

describe('stepping', () => {
  it('walks past the loaded page along the neighbours of the list', async () => {
    await open('sample-0-59', texts)
    for (const next of ['sample-0-60', 'sample-0-61']) {
      await page.keyboard.press('Control+]')
      await until(() =>
        expect(asked('webTextRecordDetail').at(-1)).toMatchObject({
          recordId: next,
          platform: ['Web', 'PC'],
          searchKey: '',
        }),
      )
      await until(async () => expect(await shownId()).toBe(next))
      await page.waitForTimeout(300)
    }
  })

  it('never lets a late earlier reply replace the newer record', async () => {
    await open('sample-0-10', texts)
    const release = app.service.hold(`${API}/webTextRecordDetail`)
    const answered = page.waitForResponse(`**${API}/webTextRecordDetail`)
    await drawer().getByRole('button', { name: /^Next/ }).click()
    await drawer()
      .getByRole('button', { name: /^Previous/ })
      .click()
    await until(async () => expect(await shownId()).toBe('sample-0-9'))
    release()
    await answered
    expect(await shownId()).toBe('sample-0-9')
  })

  it('gets on while the keys are pressed faster than the service answers', async () => {
    await open('sample-0-10', texts)
    app.service.next(`${API}/webTextRecordDetail`, { late: 700 }, Infinity)
    await until(async () => {
      await page.keyboard.press('Control+]')
      await page.waitForTimeout(310)
      expect(Number((await shownId())?.split('-')[2])).toBeGreaterThan(11)
    })
  })

  it('keeps an explanation open, and lets that of the next bookmark be rated anew, whose record is gone too', async () => {
    const languages = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN' }
    for (const place of [1, 2]) {
      const termExplanation = JSON.stringify({ content: `About ${place}` })
      const content = { ...languages, srcText: 'Hello', targetText: '你好', termExplanation }
      const ids = { recordId: '', favorId: `${place}`, nextFavorId: `${place + 1}` }
      const data = { ...ids, ...content, scene: 'text', createTime: '1' }
      app.service.next(`${API}/webTextFavorDetail`, { code: '000000', data })
    }
    await open('sample-0-2', `${texts}&listType=collect`)
    await button('Term Explanation').click()
    await button('Like').click()
    await button('Unlike').waitFor()
    await page.keyboard.press('Control+]')
    await sees('About 2')
    await button('Like').waitFor()
  })

  it('deletes the record that the question was about', async () => {
    await open('sample-0-30', texts)
    const release = app.service.hold(`${API}/webTextRecordDetail`)
    await page.keyboard.press('Control+]')
    await button('Delete').click()
    release()
    await until(async () => expect(await shownId()).toBe('sample-0-31'))
    await page.getByRole('button', { name: 'Confirm Deletion' }).click()
    await until(() =>
      expect(asked('deleteRecordById')).toMatchObject([{ recordIds: ['sample-0-30'] }]),
    )
    expect(await shownId()).toBe('sample-0-31')
  })

  it('closes over a record that is gone', async () => {
    await open('sample-0-20', texts)
    app.service.next(`${API}/webTextRecordDetail`, { code: '408011' })
    await page.keyboard.press('Control+]')
    await page.getByText('Data not found').waitFor()
    await drawer().waitFor({ state: 'hidden' })
  })
})

it('speaks a text before all of it has arrived; a lost connection frees the button', async () => {
  const srcText = 'The museum is closed on Mondays and open on all other days. '.repeat(6)
  const content = { srcLang: 'en-US', targetLang: 'cmn-Hans-CN', srcText, targetText: '你好' }
  await open(app.service.records.add(userid, content), texts)
  const speech = await store<{ isTTSPlaying: boolean }>(page, 'data-center')
  const isPlaying = () => speech.evaluate(({ isTTSPlaying }) => isTTSPlaying)
  const sent = () => app.service.speechCloud.requests('tts')[0]?.frames ?? 0
  app.service.speechCloud.reply('tts', { frameDelay: 100 })
  await button('Broadcast Original Text').click()
  await until(async () => expect(await isPlaying()).toBe(true))
  const begun = sent()
  await until(() => expect(sent()).toBeGreaterThan(begun))

  app.service.speechCloud.reply('tts', { frames: 1, drop: true })
  await button('Broadcast Translated Text').click()
  await page.getByText('Network error').first().waitFor()
  expect(await drawer().locator('[aria-pressed=true]').count()).toBe(0)
})

describe('a recording', () => {
  const current = () => drawer().locator('[aria-current]')
  const isInTheMiddle = () =>
    until(async () => {
      const [row, area] = await Promise.all([
        current().boundingBox(),
        drawer().locator('.area').boundingBox(),
      ])
      if (!row || !area) throw new Error('Nothing is shown')
      const distance = row.y + row.height / 2 - (area.y + area.height / 2)
      expect(Math.abs(distance)).toBeLessThan(3)
    })

  it('takes its captions along, and is played from a caption', async () => {
    await open('sample-2-1', talks)
    await button('Play').click()
    const second = await drawer().locator('.caption').nth(1).innerText()
    await until(async () => expect(await current().innerText()).toBe(second))

    // The longest, so that a busy machine pauses it before the next one.
    const chosen = drawer().locator('.caption').nth(5)
    await chosen.click()
    await button('Pause').click()
    expect(await current().innerText()).toBe(await chosen.innerText())
    await isInTheMiddle()
    await button('Play').waitFor()
  })

  it('finds its caption among thousands', async () => {
    await open('sample-2-1', talks)
    const ps = Array.from({ length: 3000 }, (_, place) => ({
      bg: place * 10,
      srcText: `${place} ${'and so on '.repeat(place % 20)}`,
    }))
    const res = [{ srcLang: 'en-US', targetLang: 'cmn-Hans-CN', ps }]
    app.service.records.change(userid, 'sample-2-1', { transResult: { res } })
    await open('sample-2-1', talks)
    await until(async () => expect(await button('Play').isEnabled()).toBe(true))
    await drawer()
      .locator('.times')
      .getByText(/00:[1-9]/)
      .waitFor()
    const way = drawer().locator('.el-slider__runway')
    const { width } = (await way.boundingBox()) ?? { width: 0 }
    for (const part of [0.6, 0.2]) {
      await way.click({ position: { x: width * part, y: 2 } })
      await button('Pause').click()
      await isInTheMiddle()
    }
  })

  it('becomes playable by itself, and is left alone once the drawer is closed', async () => {
    // The service merges it within seconds.
    await Promise.all([sees('Merging content, please wait'), open('sample-2-0', talks)])
    await passTime('records', 10_000)
    await until(async () => expect(await button('Play').isEnabled()).toBe(true))

    app.service.records.change(userid, 'sample-2-0', { status: 'PROCESSING' })
    await open('sample-2-0', talks)
    await until(() => expect(asked('webSimulRecordDetail').length).toBeGreaterThan(3))
    await button('Close').click()
    await drawer().waitFor({ state: 'hidden' })
    const before = asked('webSimulRecordDetail').length
    await page.clock.fastForward(10_000)
    await page.waitForTimeout(300)
    expect(asked('webSimulRecordDetail')).toHaveLength(before)
  })
})

it('shows a bookmark through refreshes until the service has refused it', async () => {
  await open('sample-2-4', talks)
  app.service.records.change(userid, 'sample-2-4', { status: 'PROCESSING' })
  await open('sample-2-4', talks)
  const refuse = app.service.hold(`${API}/createFavorRecord`, { code: '000001' })
  await button('Bookmark').click()
  const before = asked('webSimulRecordDetail').length
  await until(() => expect(asked('webSimulRecordDetail').length).toBeGreaterThan(before))
  await page.waitForTimeout(300)
  expect(await button('Unbookmark').count()).toBe(1)
  refuse()
  await button('Bookmark').waitFor()
})

it('takes a bookmark away that is gone already', async () => {
  await open('sample-2-3', talks)
  await button('Bookmark').click()
  await button('Unbookmark').waitFor()
  await page.waitForTimeout(300)
  app.service.next(`${API}/batchDeleteFavorRecord`, { code: '408011' })
  await button('Unbookmark').click()
  await page.getByText('Data not found').waitFor()
  await button('Bookmark').waitFor()
})

it('saves a recording and a translation, byte for byte', async () => {
  const saved = async (name: string) => {
    const digest = createHash('sha256').update(readFileSync(join(app.downloads, name)))
    return digest.digest('hex')
  }
  const served = (address: unknown) =>
    page.evaluate(async address => {
      const file = await (await fetch(address)).arrayBuffer()
      const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', file))
      return [...digest].map(byte => byte.toString(16).padStart(2, '0')).join('')
    }, `${address}`)
  const contentOf = (id: string): Record<string, unknown> =>
    app.service.records.history(userid).find(({ recordId }) => recordId === id)?.content ?? {}

  await open('sample-2-2', talks)
  app.service.records.change(userid, 'sample-2-2', { title: 'Talk: spring/summer? 会议' })
  await open('sample-2-2', talks)
  await button('Export Simul').click()
  await drawer().getByRole('menuitem', { name: 'Export Original Audio' }).click()
  const recording = await served(contentOf('sample-2-2').sourceAudioUrl)
  await until(async () => {
    const name = readdirSync(app.downloads).find(name => /^Talk.*spring.*summer.*\.mp3$/.test(name))
    expect(await saved(name ?? '')).toBe(recording)
  })

  await open('sample-1-0', files)
  const { wordUrl, title } = contentOf('sample-1-0')
  await button('Download Document').click()
  await drawer().getByRole('menuitem', { name: 'Word' }).click()
  const translation = await served(wordUrl)
  await until(async () =>
    expect(await saved(`${title}`.replace('.pdf', '.docx'))).toBe(translation),
  )
})

it('shows that an export is under way', async () => {
  await open('sample-2-3', talks)
  const release = app.service.hold(`${API}/exportSimulRecordText`, { code: '000001' })
  await button('Export Simul').click()
  await drawer().getByRole('menuitem', { name: 'Export Document' }).click()
  await button('Exporting').waitFor()
  release()
  await button('Export Simul').waitFor()
})

it("blames the network for a recording that can't be fetched", async () => {
  await open('sample-2-2', talks)
  const record = app.service.records.history(userid).find(it => it.recordId === 'sample-2-2')
  const sourceAudioUrl = `${record?.content.sourceAudioUrl}`
  app.service.records.change(userid, 'sample-2-2', { sourceAudioUrl: 'https://localhost:1/gone' })
  const failure = page.getByText('Network error. Please check connection and retry')
  // An earlier failure may still be told.
  await until(async () => expect(await failure.count()).toBe(0))
  await button('Export Simul').click()
  await drawer().getByRole('menuitem', { name: 'Export Original Audio' }).click()
  await failure.first().waitFor()
  app.service.records.change(userid, 'sample-2-2', { sourceAudioUrl })
})

it('says of a recording and a summary alike that they have no place on the disk', async () => {
  const failure = page.getByText('Download failed, please try again')
  rmSync(app.downloads, { recursive: true, force: true })
  writeFileSync(app.downloads, 'no folder')
  await open('sample-2-2', talks)
  await button('Export Simul').click()
  await drawer().getByRole('menuitem', { name: 'Export Original Audio' }).click()
  await failure.waitFor()
  await open('sample-3-0', dialogues)
  await button('AI summary').click()
  await drawer().getByRole('menuitem', { name: 'English' }).click()
  const download = button('Download summary')
  await download.waitFor()
  await failure.waitFor({ state: 'detached' })
  await download.click()
  await failure.waitFor()
  rmSync(app.downloads)
})

describe('a document', () => {
  const sample = (fileType: string, transStatus: string) => {
    const known = app.service.records.history(userid).find(({ content }) => {
      return content.fileType === fileType && content.transStatus === transStatus
    })
    if (!known) throw new Error(`No ${fileType} is there`)
    return known.recordId
  }
  const pane = (name: string) => drawer().getByRole('region', { name, exact: true })
  const scrollOf = (name: string) =>
    pane(name)
      .locator('.area')
      .evaluate(area => area.scrollTop)

  it('turns by itself from a running translation into two PDFs', async () => {
    const recordId = sample('docx', 'success')
    app.service.records.change(userid, recordId, { transStatus: 'failed' })
    await open(recordId, files)
    await button('Retry').click()
    await sees('0%')
    await until(() => expect(asked('doc/submit')).toHaveLength(1))
    await passTime('documents', 10_000)
    await pane('Translation').waitFor()
    await until(() => expect(asked('doc/submitConvert')).toHaveLength(1))
    await passTime('documents', 2000)
    for (const name of ['Original', 'Translation']) {
      await pane(name).locator('canvas').first().waitFor()
    }
    expect(asked('doc/submitConvert')).toHaveLength(1)
  })

  it('scrolls with its translation, down to the last page', async () => {
    await open(sample('pdf', 'success'), files)
    await pane('Translation').locator('canvas').first().waitFor()
    await pane('Original').locator('canvas').first().waitFor()
    await pane('Translation')
      .locator('.area')
      .evaluate(area => area.scrollTo(0, 300))
    await until(async () => expect(await scrollOf('Original')).toBe(300))
    await pane('Original')
      .locator('.area')
      .evaluate(area => area.scrollTo(0, 500))
    await page.waitForTimeout(200)
    expect(await scrollOf('Translation')).toBe(300)

    // The pages get their heights one after the other, and the thumb moves with them.
    await until(async () => {
      const thumb = await pane('Translation').locator('.thumb').boundingBox()
      if (!thumb) throw new Error('No thumb')
      await page.mouse.move(thumb.x + 4, thumb.y + 4)
      await page.mouse.down()
      await page.mouse.move(thumb.x + 4, thumb.y + 900, { steps: 5 })
      await page.mouse.up()
      const left = await pane('Translation')
        .locator('.area')
        .evaluate(area => area.scrollHeight - area.clientHeight - area.scrollTop)
      expect(left).toBeLessThan(2)
    })
  })

  it('is still there as a bookmark when it has gone from the history', async () => {
    const recordId = sample('pdf', 'success')
    await open(recordId, files)
    if ((await button('Bookmark').count()) > 0) await button('Bookmark').click()
    await button('Unbookmark').waitFor()
    await until(() => {
      const record = app.service.records.history(userid).find(one => one.recordId === recordId)
      expect(record?.favorId).toBeTruthy()
    })
    app.service.records.delete(userid, recordId)
    await open(recordId, `${files}&listType=collect`)
    await pane('Original').locator('canvas').first().waitFor()
  })

  it('offers a failed side again, and leaves the other alone', async () => {
    const recordId = sample('xlsx', 'success')
    await open(recordId, files)
    // A conversion that is still running would succeed after the failure.
    await until(() => expect(asked('doc/submitConvert')).toHaveLength(1))
    await passTime('documents', 2000)
    app.service.records.change(userid, recordId, { srcConvertStatus: 'failed' })
    await open(recordId, files)
    const shown = await pane('Translation').locator('canvas').first().elementHandle()
    const release = app.service.hold(`${API}/doc/submitConvert`)
    await pane('Original').getByRole('button', { name: 'Retry' }).click()
    await pane('Original').getByRole('button', { name: 'Retry' }).waitFor({ state: 'detached' })
    release()
    await until(() => expect(asked('doc/submitConvert')).toHaveLength(2))
    await passTime('documents', 2000)
    await pane('Original').locator('canvas').first().waitFor()
    expect(await shown?.evaluate(canvas => canvas.isConnected)).toBe(true)
  })

  it("reads a PDF again that couldn't be read, and leaves the other side alone", async () => {
    const recordId = sample('pdf', 'success')
    await open(recordId, files)
    const record = app.service.records.history(userid).find(one => one.recordId === recordId)
    const { targetPreviewUrl } = record!.content
    app.service.records.change(userid, recordId, { targetPreviewUrl: `${API}/lost.pdf` })
    await open(recordId, files)
    const shown = await pane('Original').locator('canvas').first().elementHandle()
    const retry = pane('Translation').getByRole('button', { name: 'Retry' })
    await retry.waitFor()
    app.service.records.change(userid, recordId, { targetPreviewUrl })
    await retry.click()
    await pane('Translation').locator('canvas').first().waitFor()
    expect(await shown?.evaluate(canvas => canvas.isConnected)).toBe(true)
  })
})

describe('a summary', () => {
  const summary = () => drawer().getByRole('region', { name: /AI summary/ })
  const choose = async (language: string) => {
    await button('AI summary').click()
    await drawer().getByRole('menuitem', { name: language }).click()
  }

  it('survives frames that come twice or late, then is saved and made again to the last time', async () => {
    const delta = (seq: number, text: string) => ({ type: 'delta', data: { seq, delta: text } })
    app.service.summaries.answer([
      { type: 'REMOTE_META', data: { summaryId: 'one' } },
      delta(1, '**Rivers** '),
      delta(2, 'and '),
      delta(1, 'twice '),
      delta(2, 'twice '),
      delta(3, 'cities <b>x</b>'),
      { type: 'DONE' },
    ])
    await open('sample-3-3', dialogues)
    await choose('English')
    await summary().getByText('Generated by AI').waitFor()
    await until(async () =>
      expect(await summary().locator('.markdown').innerText()).toBe('Rivers and cities <b>x</b>'),
    )

    for (const left of [3, 2, 1, 0]) {
      await summary().getByRole('button', { name: 'Retry' }).click()
      await summary().getByRole('radio', { name: 'Too long' }).click()
      await summary().getByRole('button', { name: 'Regenerate' }).click()
      await summary().getByText('Generated by AI').waitFor({ state: 'detached' })
      await summary().getByText('Generated by AI').waitFor()
      if (left)
        await summary().getByRole('button', { name: 'Retry' }).getByText(`${left}`).waitFor()
    }
    expect(await summary().getByRole('button', { name: 'Retry' }).count()).toBe(0)

    await summary().getByRole('button', { name: 'Download summary' }).click()
    await until(() => {
      expect(readdirSync(app.downloads)).toContain('ai-summary.docx')
      expect(readFileSync(join(app.downloads, 'ai-summary.docx')).toString('latin1', 0, 2)).toBe(
        'PK',
      )
    })
  })

  it.each([
    ['breaks off', 'sample-3-4', [{ type: 'ERROR', data: { code: '500000', message: 'broken' } }]],
    ['falls silent', 'sample-3-10', []],
  ])('that %s says so, and begins anew in the same language', async (_, record, end) => {
    app.service.summaries.answer([{ type: 'DELTA', data: { seq: 1, delta: 'Half a sen' } }, ...end])
    await open(record, dialogues)
    await choose('English')
    await summary().getByText('Half a sen').waitFor()
    await page.clock.fastForward(120_000)
    await summary().getByRole('button', { name: 'Retry' }).waitFor()
    await choose('English')
    await summary().getByText('Generated by AI').waitFor()
    expect(await summary().getByText('Half a sen').count()).toBe(0)
  })

  it('leaves nothing in the next record when the user steps away', async () => {
    app.service.summaries.answer([{ type: 'DELTA', data: { seq: 1, delta: '概要' } }])
    await open('sample-3-5', dialogues)
    await choose('Chinese')
    await summary().getByText('概要').waitFor()
    await drawer().getByRole('button', { name: /^Next/ }).click()
    await summary().waitFor({ state: 'detached' })
    const socket = app.service.sockets().find(({ path }) => path.startsWith('/ai-summary/'))
    await until(() => expect(socket?.messages.at(-1)).toContain('"STOP"'))
    await until(async () => expect(await shownId()).toBe('sample-3-6'))
    // Without a summary of its own it lets the language be chosen.
    await choose('English')
    await summary().getByText('Generated by AI').waitFor()
    expect(await summary().getByText('概要').count()).toBe(0)
    await until(async () => {
      const left = await summary()
        .locator('.body')
        .evaluate(body => body.scrollHeight - body.clientHeight - body.scrollTop)
      expect(left).toBeLessThan(5)
    })
  })

  it('is written on when it is asked for while it is made again', async () => {
    await open('sample-3-2', dialogues)
    await choose('English')
    await summary().getByText('Generated by AI').waitFor()
    app.service.summaries.answer([{ type: 'DELTA', data: { seq: 1, delta: 'Half a sen' } }])
    await summary().getByRole('button', { name: 'Retry' }).click()
    await summary().getByRole('radio', { name: 'Too long' }).click()
    await summary().getByRole('button', { name: 'Regenerate' }).click()
    await summary().getByText('Half a sen').waitFor()
    await button('AI summary').click()
    await page.waitForTimeout(500)
    const socket = app.service.sockets().findLast(({ path }) => path.startsWith('/ai-summary/'))
    expect(socket?.messages.at(-1)).not.toContain('"STOP"')
  })

  it('is written no further once its page has gone', async () => {
    app.service.summaries.answer([{ type: 'DELTA', data: { seq: 1, delta: 'Half a sen' } }])
    await open('sample-3-7', dialogues)
    await choose('English')
    await summary().getByText('Half a sen').waitFor()
    await page.evaluate(() => location.assign('#/text-translate'))
    const socket = app.service.sockets().find(({ path }) => path.startsWith('/ai-summary/'))
    await until(() => expect(socket?.messages.at(-1)).toContain('"STOP"'))
  })

  it('that was opened again before the next record came is gone with its own', async () => {
    await open('sample-3-8', dialogues)
    const release = app.service.hold(`${API}/querySimulRecordDetail`)
    await drawer().getByRole('button', { name: /^Next/ }).click()
    await choose('Chinese')
    await summary().getByText('概要').waitFor()
    release()
    await until(async () => expect(await shownId()).toBe('sample-3-9'))
    expect(await summary().count()).toBe(0)
  })
})

it('copies exactly what is shown of a meeting', async () => {
  const query = 'platform=device&type=fyj_meeting&activeDevice=Vessla A4 A4-30518821'
  await open('sample-11-0', query)
  await drawer().locator('.choice-button').first().click()
  await drawer().getByRole('menuitemradio', { name: 'Chinese' }).click()
  await drawer().locator('.choice-button').last().click()
  await drawer().getByRole('menuitemradio', { name: 'Jonas' }).click()
  const shown = await drawer()
    .locator('.line')
    .evaluateAll(lines =>
      lines.map(line => [...line.children].map(part => part.textContent).join('\n')).join('\n'),
    )
  expect(shown).toContain('Jonas （Chinese）\n')
  const copied = page.evaluate(
    () =>
      new Promise(resolve => {
        navigator.clipboard.writeText = async text => resolve(text)
      }),
  )
  await button('Copy Full Text').click()
  expect(await copied).toBe(shown)
})
