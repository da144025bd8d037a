/** Which pages listen to a feed at the moment. */
import type { WebContents } from 'electron'
import type { contract } from './contract'
import type { EventsOf } from './operations'

type FeedName = EventsOf<typeof contract, '', 'feed'>[0]

const listeners = new Map<string, Set<WebContents>>()
const followed = new WeakSet<WebContents>()

/** Nobody hears what was sent before they came: whoever may be late asks for it, or is told then. */
export const listenersOf = (feed: FeedName): ReadonlySet<WebContents> => pagesOf(feed)

function pagesOf(feed: string) {
  const known = listeners.get(feed)
  if (known) return known
  const pages = new Set<WebContents>()
  listeners.set(feed, pages)
  return pages
}

export function noteListening(feed: string, page: WebContents, isListening: boolean) {
  if (!isListening) return void pagesOf(feed).delete(page)
  pagesOf(feed).add(page)
  if (followed.has(page)) return
  followed.add(page)
  // A page that is replaced, crashes or closes can't say that it no longer listens.
  const forget = () => {
    for (const pages of listeners.values()) pages.delete(page)
  }
  page.on('did-navigate', forget)
  page.on('render-process-gone', forget)
  page.on('destroyed', forget)
}
