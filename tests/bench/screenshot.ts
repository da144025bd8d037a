/*
 * Times a screenshot from the key press to the first frame of the window it opens. `prepareOurs`
 * signs in and binds the shortcut that `capture` then presses, and the bare program gets the same
 * keys. Each round closes its window, so the next one has a first frame of its own to measure.
 */
import { join } from 'node:path'
import { type App, launch } from '../app'
import { signIn } from '../page-stores'
import type { Figure } from './figure'
import { firstFrameOf } from './shell'

const KEYS = 'Control+Alt+S'

/** Milliseconds from the shortcut to the first frame with the picture. */
async function capture(app: App, page: string) {
  // `firstFrameOf` answers in milliseconds since 1970, so the start has to come from `Date.now()`
  // and not from `performance.now()`.
  const start = Date.now()
  await app.shell.press(KEYS)
  const window = await app.window(page)
  const shown = await firstFrameOf(window)
  await app.shell.close(page)
  // While the closed window is still listed, the next round could find it and read its old first
  // frame.
  while (app.windows().includes(window)) await new Promise(resolve => setTimeout(resolve, 50))
  return shown - start
}

async function prepareOurs() {
  const app = await launch()
  const main = await app.window('main')
  await main.getByRole('button', { name: 'Text', exact: true }).waitFor()
  await signIn(app, main, '13800000001')
  await main.evaluate(
    keys =>
      desktopBridge!.shortcut.saveConfig({ version: 1, shortcuts: { screenshotTranslate: keys } }),
    KEYS,
  )
  return app
}

export const screenshot: Figure = {
  name: 'the shortcut to an overlay ready for dragging, against a bare capture in a blank window',
  aim: 1.3,
  rounds: 9,
  async prepare() {
    const app = await prepareOurs()
    const bare = await launch({ main: join(import.meta.dirname, 'capture.cjs'), service: false })
    // The bare program must have its window before the first key press.
    await bare.window('blank')
    return {
      ours: () => capture(app, 'screenshot-overlay'),
      bare: () => capture(bare, 'capture'),
      end: () => Promise.all([app.close(), bare.close()]),
    }
  },
}
