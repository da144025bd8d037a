/*
 * Times how long a popup takes to get the keyboard after a page orders it shown, for the
 * application and for a blank host. One `open` serves both, since a `Side` holds the window names
 * and the scripts that differ. Both programs stay open for all rounds, and each round hides its
 * popup again for the next.
 */
import { type App, launch } from '../app'
import type { Figure } from './figure'
import { blank } from './shell'

interface Side {
  main: string
  popup: string
  show: string
  hide: string
}

const ourSide: Side = {
  main: 'main',
  popup: 'text-translate-window',
  show: 'desktopBridge.textTranslate.show()',
  hide: 'desktopBridge.textTranslate.hide()',
}
const bareSide: Side = {
  main: 'blank',
  popup: 'popup',
  show: 'popup.show()',
  hide: 'popup.hide()',
}

/** Milliseconds from the order to show the popup until the keyboard is its own. */
async function open(app: App, { main, popup, show, hide }: Side) {
  const page = await app.window(main)
  const until = async (isReached: (isTyping: boolean, isMainShown?: boolean) => unknown) => {
    // Asks again without a pause, so the time is only as coarse as one question to the shell. A
    // popup that doesn't exist yet counts as having no keyboard.
    for (;;) {
      const windows = await app.shell.windows()
      const own = windows.find(({ url }) => url.includes(`/${popup}.html`))
      if (isReached(own?.focused ?? false, windows[0]?.visible)) return
    }
  }
  // A round must not start while the popup of the round before still has the keyboard, or its time
  // would be next to nothing.
  await until((isTyping, isMainShown) => !isTyping && isMainShown)
  await page.waitForTimeout(300)

  const start = performance.now()
  await page.evaluate(show)
  await until(isTyping => isTyping)
  const time = performance.now() - start
  await page.evaluate(hide)
  return time
}

export const popupOpening: Figure = {
  name: 'popup, from the order to show it until it has the keyboard, against a blank one',
  aim: 1.2,
  rounds: 15,
  async prepare() {
    const [app, bare] = [await launch(), await launch(blank)]
    // The first time makes the windows.
    await open(app, ourSide)
    await open(bare, bareSide)
    return {
      ours: () => open(app, ourSide),
      bare: () => open(bare, bareSide),
      end: () => Promise.all([app.close(), bare.close()]),
    }
  },
}
