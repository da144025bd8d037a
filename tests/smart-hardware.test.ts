/*
 * Checks the page of the earbuds and the bound devices in one application that all tests here
 * share. `beforeAll` signs a user in and keeps the `userid` under which the service holds the
 * devices. Each test lays down its devices in the service and then calls `open`, which loads the
 * list anew. Before every test the service is reset and the headset put out of reach, but the
 * login and the page carry over.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type App, launch } from './app'
import { headsetOf } from './headset'
import { signIn, store } from './page-stores'

const USER = '/business/v1/user'

let app: App
let page: Page
let userid: string
let headset: ReturnType<typeof headsetOf>

beforeAll(async () => {
  app = await launch()
  headset = headsetOf(app)
  page = await app.window('main')
  await signIn(app, page, '13800000180')
  // Signs the same number in at the service itself, because the records need the `userid` and the
  // page doesn't hand it over.
  userid = app.service.accounts.signIn('13800000180').userid
})
afterAll(() => app?.close())
beforeEach(() => {
  app.service.reset()
  headset.set({ isInReach: false })
})

const card = (name: string) => page.getByRole('article', { name, exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const notice = (text: string) => page.getByRole('alert').filter({ hasText: text })

/**
 * Going to the same hash again would change nothing, so the page is left first. Only once it is
 * detached does the return build it anew and ask for the devices.
 */
async function open() {
  await page.evaluate(() => location.assign('#/text-translate'))
  await page.locator('.smart-hardware-page').waitFor({ state: 'detached' })
  await page.evaluate(() => location.assign('#/smart-hardware'))
  await page.getByRole('heading', { name: 'Smart Hardware' }).waitFor()
}

it('follows the earbuds through loss and return, with one notice each', async () => {
  // With no bound devices, any card that appears must come from the headset.
  app.service.records.bindDevices(userid, [])
  await open()
  await page.getByText('No Hardware Devices Connected').waitFor()

  headset.set({ leftBattery: 70 })
  await notice('Vessla Buds connected').waitFor()
  await card('Vessla Buds').getByText('70%').waitFor()
  const ring = page.getByRole('img', { name: '70%', exact: true })
  expect(await ring.count()).toBe(2)
  await notice('Vessla Buds connected').waitFor({ state: 'detached' })

  // With one earbud missing, one picture remains on the card.
  headset.set({ leftBattery: 40, right: false })
  await card('Vessla Buds').getByText('40%').waitFor()
  await expect.poll(() => card('Vessla Buds').getByRole('img').count()).toBe(1)

  // Loses the headset once by distance and once by Bluetooth being off. The empty settings bring
  // back the defaults, hence 85%. Each round waits for its notice to go, so that the next can't
  // mistake it for its own.
  for (const lost of [{ isInReach: false }, { bluetooth: 'poweredOff' } as const]) {
    headset.set(lost)
    await notice('Reconnecting...').waitFor()
    await card('Vessla Buds').waitFor({ state: 'detached' })
    headset.set({})
    await notice('Vessla Buds connected').waitFor()
    await card('Vessla Buds').getByText('85%').waitFor()
    await notice('Vessla Buds connected').waitFor({ state: 'detached' })
  }
  const connections = headset.calls().filter(({ operation }) => operation === 'connect')
  // One connection for the first appearance and one for each of the two returns. The change of
  // battery and the missing earbud must not connect again.
  expect(connections).toHaveLength(3)
})

it('unbinds a device once the service agrees', async () => {
  const devices = [
    { productName: 'Vessla A5', deviceId: 'five-1', activeTime: '2026-01-02 03:04:05' },
    { productName: '', deviceId: 'nameless' },
  ]
  app.service.records.bindDevices(userid, devices)
  await open()
  await card('Vessla A4').getByText('2026-01-02', { exact: true }).waitFor()
  expect(await card('--').getByText('nameless').isVisible()).toBe(true)
  expect(await button('Translation Records').count()).toBe(1)

  // Only the next request is refused. The dialog has to survive that with its message, so the same
  // button can send the request a second time, for the same device.
  app.service.next(`${USER}/unbindTransDevice`, { code: '020999', desc: 'Not today' })
  await card('Vessla A4').getByRole('button', { name: 'Unbind' }).click()
  await button('Confirm Unbinding').click()
  await page.getByText('Not today').waitFor()
  await button('Confirm Unbinding').click()
  await card('Vessla A4').waitFor({ state: 'detached' })
  await card('--').waitFor()
  const unbound = app.service.requests(`${USER}/unbindTransDevice`)
  expect(unbound.map(({ data }) => data)).toEqual([{ deviceId: 'five-1' }, { deviceId: 'five-1' }])
})

it('says when the list can’t be had, tries again, and drops a list that comes late', async () => {
  app.service.records.bindDevices(userid, [{ productName: 'Vessla A1', deviceId: 'one-1' }])
  // Holds back the failing answer to the first visit. The second visit fails at the details,
  // `Retry` brings the list, and only then is the old answer let go.
  const release = app.service.hold(`${USER}/queryTransDeviceList`, { code: '500' })
  await open()
  app.service.next(`${USER}/queryTransDeviceDetail`, { status: 500 })
  await open()
  await button('Retry').click()
  await card('Vessla A1').waitFor()
  // The wait is set up before the release, or the answer could slip by unnoticed. The card must
  // outlast the late failure.
  const answered = page.waitForResponse(`**${USER}/queryTransDeviceList`)
  release()
  await answered
  expect(await card('Vessla A1').isVisible()).toBe(true)

  await button('Translation Records').click()
  await page.locator('.data-center-page').waitFor()
  const query = await page.evaluate(() =>
    new URLSearchParams(location.hash.split('?')[1]).toString(),
  )
  // Name and device id travel as one value, with the spaces written as plus signs.
  expect(query).toContain('activeDevice=Vessla+A1+one-1')
})

it('goes with a login that has run out, and lists the devices of whoever signs in next', async () => {
  app.service.records.addSamples(userid)
  await open()
  await button('Unbind').first().waitFor()
  const user = await store<{ expire(): void }>(page, 'userLogin')
  await user.evaluate(user => user.expire())
  await page.locator('.smart-hardware-page').waitFor({ state: 'detached' })
  // This number has no devices bound, so anything listed would be left over from the former user.
  await signIn(app, page, '13800000181')
  await open()
  await page.getByText('No Hardware Devices Connected').waitFor()
})
