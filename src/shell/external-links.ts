import { shell } from 'electron'

/** Opens a web link in the system browser, and a mail address in its program; anything else is dropped. */
export function openInBrowser(url: string) {
  if (!/^(https?:\/\/|mailto:)/i.test(url)) return
  shell.openExternal(url).catch(error => console.error('[shell] The browser did not open:', error))
}

/** Opens an address that a page names; pages may name https only. */
export function openExternal(address: string) {
  let url: URL
  try {
    url = new URL(address)
  } catch (error) {
    console.error(`[Security] Invalid URL format: ${address}`, error)
    return
  }
  if (url.protocol !== 'https:') {
    console.error(
      `[Security] Blocked attempt to open URL with disallowed protocol: ${url.protocol}`,
    )
    return
  }
  openInBrowser(url.href)
}
