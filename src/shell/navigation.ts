import { app, type WebContents } from 'electron'
import { openInBrowser } from './external-links'
import { isOwnPage } from './pages'

/**
 * Keeps every window on the application's own pages, whatever is clicked, dropped or redirected:
 * pages hold the whole bridge. A link to a file is saved, one to a web page opens in the system
 * browser; which of the two it is shows when the server answers (see downloads.ts).
 */
export function guardNavigation() {
  app.on('web-contents-created', (_, contents) => guard(contents))
}

function guard(contents: WebContents) {
  const stay = (event: Electron.Event<{ url: string }>) => {
    if (isOwnPage(event.url)) return
    event.preventDefault()
    if (event.url.startsWith('https:')) contents.downloadURL(event.url)
    else openInBrowser(event.url)
  }
  contents.on('will-navigate', stay)
  contents.on('will-redirect', stay)
  contents.on('will-attach-webview', event => event.preventDefault())
  contents.setWindowOpenHandler(({ url }) => {
    openInBrowser(url)
    return { action: 'deny' }
  })
}
