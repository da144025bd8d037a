/** The recorder where something is different: on macOS, without its module, after a crash. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished } from 'vitest'
import { type Service, startService } from '../service/server'
import type { Login } from '../service/speech-cloud/page-client'
import { type App, type LaunchOptions, launch } from './app'
import { captureOf, startOptions } from './capture'
import { until } from './until'

let service: Service
let login: Login
let app: App
let page: Page

beforeAll(async () => {
  service = await startService({ port: 0 })
  login = service.control.accounts.signIn('13800000001')
})
afterAll(() => service.close())
afterEach(async () => {
  await app.close()
  service.control.reset()
})

async function begin(options: LaunchOptions = {}) {
  app = await launch({ service, ...options })
  page = await app.window('main')
}

const start = () =>
  page.evaluate(options => desktopBridge!.recorder.start(options), startOptions(service, login))
const record = () => service.control.interpretation.records()[0]
async function recordForAWhile() {
  await start()
  await until(() => expect(record()?.sound.length).toBeGreaterThan(32_000))
}

it('ends a recording that nothing shows any more', async () => {
  await begin()
  await recordForAWhile()
  await app.shell.crash('main')
  await until(() => expect(record()!.isComplete).toBe(true))
})

it('closes its window at once, also while the service has yet to hear that a recording has ended', async () => {
  await begin()
  await recordForAWhile()
  await page.evaluate(() => desktopBridge!.recorder.pause())
  const reach = service.control.hold('/interpretation')
  await page.evaluate(() => {
    void desktopBridge!.recorder.stop()
    desktopBridge!.window.close()
  })
  await page.waitForEvent('close', { timeout: 5000 })
  expect(record()!.isComplete).toBe(false)
  reach()
  await app.exited
  expect(record()!.isComplete).toBe(true)
})

it('needs the driver for the computer sound, and gives the devices back after each capture on macOS', async () => {
  await begin({ system: 'darwin' })
  const capture = captureOf(app)
  capture.set({ driverInstalled: false })
  const driver = () => page.evaluate(() => desktopBridge!.recorder.checkDriver())
  expect(await driver()).toEqual({ installed: false, needUpdate: false })
  expect(await start()).toMatchObject({ success: false, error: 'DRIVER_NOT_INSTALLED' })
  const install = () => page.evaluate(() => desktopBridge!.recorder.installDriver())
  capture.set({ driverInstalled: false, installCode: 5 })
  expect(await install()).toEqual({ success: false, error: 'code=5' })
  capture.set({})
  expect(await install()).toEqual({ success: true })

  capture.set({ startCode: 3 })
  expect((await start()).success).toBe(false)
  const last = () => capture.calls().at(-1)?.operation
  expect(last()).toBe('resetDefaultInputOutputDevice')
  capture.set({})
  await recordForAWhile()
  await page.evaluate(() => desktopBridge!.recorder.pause())
  await until(() => expect(last()).toBe('resetDefaultInputOutputDevice'))
  const started = capture.calls().findLast(({ operation }) => operation === 'startRecord')
  expect(started?.args).toEqual([3, 'SYSTEM_INPUT_DEVICE', 'SYSTEM_OUTPUT_DEVICE', null, 16000])
})

it('says so when the capture module is missing', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'app-test-'))
  // Once the application has ended: it writes there until then.
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  captureOf({ standIns: join(userData, 'stand-ins') }).set({ failing: ['load'] })
  await begin({ userData })
  expect(await start()).toMatchObject({ success: false, error: '录音服务未初始化' })
  const { recorder } = await page.evaluate(async () => {
    const { recorder } = desktopBridge!
    return {
      recorder: [
        await recorder.getDevices(),
        await recorder.checkPermission(),
        await recorder.checkDriver(),
        await recorder.installDriver(),
      ],
    }
  })
  const none = { code: -1, deviceList: [] }
  expect(recorder).toEqual([
    { input: none, output: none, currentInput: '', currentOutput: '' },
    0,
    { installed: false, needUpdate: false },
    { success: false, error: '设备管理器未初始化' },
  ])
})
