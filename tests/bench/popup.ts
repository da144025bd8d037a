import type { Page } from 'playwright-core'
import { type App, launch } from '../app'
import type { Figure } from './figure'
import { blank } from './shell'

interface Side {
  /** The pages of the window that opens the popup, and of the popup. */
  pages: [main: string, popup: string]
  show: string
  hide: string
}

const ours: Side = {
  pages: ['main', 'text-translate-window'],
  show: 'desktopBridge.textTranslate.show()',
  hide: 'desktopBridge.textTranslate.hide()',
}
const bare: Side = { pages: ['blank', 'popup'], show: 'popup(true)', hide: 'popup(false)' }

/** Runs a command, and gives the time of it. */
const order = (page: Page, command: string) =>
  page.evaluate(command => {
    const time = performance.timeOrigin + performance.now()
    new Function(command)()
    return time
  }, command)

/** When the next typed letter would have reached the window's field, drawn and focused. */
const ready = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const look = () =>
          document.hasFocus() && document.activeElement?.matches('textarea')
            ? requestAnimationFrame(() => resolve(performance.timeOrigin + performance.now()))
            : setTimeout(look, 1)
        look()
      }),
  )

/** Waits until the main window is there, and the popup gone. */
async function settle(app: App, popup: string) {
  const isSettled = async () => {
    const windows = await app.shell.windows()
    return (
      windows[0]?.visible && !windows.some(({ url, visible }) => visible && url.includes(popup))
    )
  }
  while (!(await isSettled())) await new Promise(resolve => setTimeout(resolve, 20))
  await new Promise(resolve => setTimeout(resolve, 500))
}

/** Milliseconds from the order to show the popup until it takes what is typed. */
async function open(app: App, { pages, show }: Side) {
  const main = await app.window(pages[0])
  await settle(app, `/${pages[1]}.html`)
  const start = await order(main, show)
  return (await ready(await app.window(pages[1]))) - start
}

export const popup: Figure = {
  name: 'popup, from the shortcut until it takes what is typed, against a blank one',
  aim: 1.2,
  rounds: 20,
  async prepare() {
    const [app, bareApp] = [await launch(), await launch(blank)]
    const measure = (app: App, side: Side) => async () => {
      const time = await open(app, side)
      await order(await app.window(side.pages[1]), side.hide)
      return time
    }
    await measure(app, ours)()
    await measure(bareApp, bare)()
    return {
      ours: measure(app, ours),
      bare: measure(bareApp, bare),
      end: () => Promise.all([app.close(), bareApp.close()]),
    }
  },
}
