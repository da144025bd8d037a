import { join } from 'node:path'
import { app } from './app'
import { appInfo } from './app-info'
import { Chromium } from './chromium'
import { acceptCommands } from './control'
import { connectDesktop } from './desktop'
import { watchDownloads } from './downloads'
import { serveRequests } from './protocol'
import { browserStarted } from './runtime'

/** As in Electron, a mistake in one listener doesn't end the application. */
function surviveMistakes() {
  // Telling that nobody reads the output any more would fail for the same reason, and so on for ever.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  process.on('uncaughtException', error => {
    console.error('A JavaScript error occurred in the main process:', error)
  })
  process.on('unhandledRejection', reason => console.error('Unhandled rejection:', reason))
}

function startBrowser() {
  try {
    return new Chromium(join(app.getPath('userData'), 'chromium'), app.switches)
  } catch (error) {
    console.error((error as Error).message)
    process.exit(1)
  }
}

/** Starts the browser; the application's own start-up goes on beside it. */
export async function start() {
  if (app.hasEnded) return
  surviveMistakes()
  // Each window is told by the moment at which it is made: the first must not be missed.
  await connectDesktop()
  if (app.hasEnded) return
  const chromium = startBrowser()
  serveRequests(chromium)
  watchDownloads(chromium)
  void chromium.connection.browser.send('Browser.getVersion').then(({ product }) => {
    appInfo.chromium = product.slice(product.indexOf('/') + 1)
    browserStarted(chromium)
  })
  void chromium.exited.then(() => app.exit(1))
  // A second signal ends the process at once, as it does in Electron.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => app.quit())
  }
  acceptCommands()
  app.becomeReady()
}
