import type { WebContents } from 'electron'

/** A page that lives no longer than this would only crash over and over. */
const SHORT_LIFE = 60_000

let reloadedAt = Number.NEGATIVE_INFINITY

/** Brings the main window's page back, unless it has only just come back from another crash. */
export function reloadCrashedPage(contents: WebContents) {
  const now = performance.now()
  if (now - reloadedAt < SHORT_LIFE) {
    console.error('[main] The page has crashed again and stays as it is')
    return
  }
  reloadedAt = now
  console.error('[main] The page has crashed and is loaded again')
  contents.reload()
}
