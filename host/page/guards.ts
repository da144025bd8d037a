/*
 * Catches browser gestures in the page and turns those that the shell should decide about into
 * messages: keys, links, window.open, navigations and drops. A listener that posts cancels the
 * browser's own action first. Clicks and drops that the page has handled itself, as
 * defaultPrevented shows, are left alone. Ordinary web navigations pass through.
 */
import type { Channel } from './messages'

/** Keeps the browser around a page from showing: its shortcuts, its new windows, its file viewer. */
export function guardPage({ post, hand }: Channel) {
  const page = globalThis.window
  // Capture on the window runs before handlers further down. The event is cancelled but not
  // stopped, so the page still gets the key.
  page.addEventListener('keydown', passKeyOn, true)
  page.addEventListener('beforeunload', event => event.preventDefault())
  page.addEventListener('contextmenu', event => event.preventDefault())
  // Browsers treat wheel listeners on the window as passive unless told otherwise, and a passive
  // one can't cancel the zoom.
  page.addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), {
    passive: false,
  })

  page.open = url => {
    post(['open', url ? new URL(url, document.baseURI).href : 'about:blank'])
    return null
  }
  // In the bubbling phase, so that the page's handlers on the link have had their turn before
  // defaultPrevented is read.
  page.addEventListener('click', openLink)
  page.addEventListener('auxclick', openLink)

  function passKeyOn(event: KeyboardEvent) {
    if (!isBrowserKey(event)) return
    event.preventDefault()
    const { key, code, repeat, location, isComposing, ctrlKey, metaKey, shiftKey, altKey } = event
    const held = { control: ctrlKey, meta: metaKey, shift: shiftKey, alt: altKey }
    const input = { type: 'keyDown', key, code, isAutoRepeat: repeat, isComposing, location }
    post(['key', { ...input, ...held, modifiers: [] }])
  }

  function openLink(event: MouseEvent) {
    // The path reaches a link around the clicked element, also through an open shadow root.
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || event.button === 2) return
    const elsewhere = link.target && !['_self', '_top', '_parent'].includes(link.target)
    const modified = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    // Downloads and plain clicks stay with the browser; only a link meant for another window goes
    // to the shell.
    if (link.download || !(elsewhere || modified)) return
    event.preventDefault()
    post(['open', link.href])
  }

  // The shell sees web addresses by itself; the rest never becomes a request.
  page.navigation.addEventListener('navigate', event => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.downloadRequest !== null || /^https?:/.test(url)) return
    // preventDefault has no effect on a navigation that can't be cancelled, so it isn't reported
    // either.
    if (!event.cancelable) return
    event.preventDefault()
    post(['navigate', url])
  })

  page.addEventListener('dragover', event => {
    if (opensBrowser(event)) event.preventDefault()
  })
  page.addEventListener('drop', event => {
    const data = event.dataTransfer
    if (!data || !opensBrowser(event)) return
    event.preventDefault()
    const [file] = data.files
    if (file) {
      // Handed over before the message, so that the shell finds the file when 'drop' arrives.
      hand(file)
      post(['drop'])
      return
    }
    post(['navigate', data.getData('text/uri-list').split('\n')[0]!.trim()])
  })
}

/** Whether the browser would show what is dropped; text and links still go into the page's fields. */
function opensBrowser({ dataTransfer, defaultPrevented, target }: DragEvent) {
  if (defaultPrevented || !dataTransfer) return false
  // Files count even above a field, unlike links.
  if (dataTransfer.types.includes('Files')) return true
  const isField =
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  return dataTransfer.types.includes('text/uri-list') && !isField
}

const browserKeys = new Set([
  ...['control+t', 'control+n', 'control+w', 'control+p', 'control+s', 'control+o', 'control+u'],
  ...['control+j', 'control+h', 'control+d', 'control+l', 'control+f', 'control+g', 'control+e'],
  ...['control+k', 'control+r', 'control+q', 'control+m'],
  ...['control+=', 'control+-', 'control+0', 'control+f4', 'control+f5', 'control+tab'],
  ...['control+shift+t', 'control+shift+n', 'control+shift+w', 'control+shift+i'],
  ...['control+shift+j', 'control+shift+c', 'control+shift+b', 'control+shift+o'],
  ...['control+shift+r', 'control+shift+m', 'control+shift+a', 'control+shift+delete'],
  ...['control+shift+g', 'control+shift+p', 'control+shift+q', 'control+shift+tab'],
  ...['alt+arrowleft', 'alt+arrowright', 'alt+home', 'alt+e', 'alt+f', 'alt+d'],
  ...['f1', 'f3', 'f5', 'f6', 'f7', 'f10', 'f11', 'f12', 'shift+escape'],
  ...['browserback', 'browserforward', 'browserrefresh', 'browserhome', 'browsersearch'],
])

/** The shell and its menu decide about the browser's own keys. */
function isBrowserKey(event: KeyboardEvent) {
  // The order has to match the names in browserKeys: Ctrl+Shift+T has the key "T" and becomes
  // "control+shift+t". Meta counts as control, and modifiers that aren't held drop out.
  const keys = [
    (event.ctrlKey || event.metaKey) && 'control',
    event.altKey && 'alt',
    event.shiftKey && 'shift',
    event.key.toLowerCase(),
  ]
  return browserKeys.has(keys.filter(Boolean).join('+'))
}
