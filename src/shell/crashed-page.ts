import type { WebContents } from 'electron'

/** A page that lives no longer than this would only crash over and over. */
const SHORT_LIFE = 60_000

const reloads = new WeakMap<WebContents, number>()

/** Brings the page of a window back, unless it has only just come back from another crash. */
export function reloadCrashedPage(contents: WebContents) {
  const now = performance.now()
  if (now - (reloads.get(contents) ?? Number.NEGATIVE_INFINITY) < SHORT_LIFE) {
    console.error('[main] The page has crashed again and stays as it is')
    return
  }
  reloads.set(contents, now)
  console.error('[main] The page has crashed and is loaded again')
  contents.reload()
}
