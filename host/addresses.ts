import { PAGE_ORIGIN } from './chromium'

/** Schemes that the shell serves itself, with the host name that its addresses use. */
const hosts = new Map<string, string>()

export function registerScheme(scheme: string) {
  hosts.set(scheme, '')
}

/**
 * Chromium knows the application's pages by a https address, since only Electron can give a scheme of
 * its own the rights of a secure origin. The shell sees its own addresses only.
 */
export function toBrowser(address: string) {
  const match = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/i.exec(address)
  if (!match || !hosts.has(match[1]!)) return address
  hosts.set(match[1]!, match[2]!)
  return PAGE_ORIGIN + (match[3]!.startsWith('/') ? match[3] : `/${match[3]}`)
}

export function toShell(address: string) {
  if (!address.startsWith(`${PAGE_ORIGIN}/`)) return address
  const [scheme, host] = hosts.entries().next().value ?? []
  return scheme ? `${scheme}://${host}${address.slice(PAGE_ORIGIN.length)}` : address
}
