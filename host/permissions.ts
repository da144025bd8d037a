/*
 * Asks the handlers on the default session about each permission in the table, then grants the
 * browser the allowed ones in one message for the pages' common origin. All answers have to be in
 * before anything is sent.
 */
import type { Protocol } from 'devtools-protocol'
import type { WebContents } from 'electron'
import { PAGE_ORIGIN } from './chromium'
import { runningBrowser } from './runtime'
import { defaultSession } from './session'

type Permission = Parameters<WebContents['session']['setPermissionRequestHandler']>[0] extends
  | ((contents: WebContents, permission: infer Name, ...rest: never[]) => void)
  | null
  ? Name
  : never

/** The browser's names for what Electron asks the application about. */
const names: Partial<Record<Permission, Protocol.Browser.PermissionType[]>> = {
  'clipboard-read': ['clipboardReadWrite'],
  'clipboard-sanitized-write': ['clipboardSanitizedWrite'],
  'display-capture': ['displayCapture'],
  'local-network': ['localNetwork'],
  'local-network-access': ['localNetworkAccess'],
  'loopback-network': ['loopbackNetwork'],
  media: ['audioCapture', 'videoCapture'],
  notifications: ['notifications'],
  'window-management': ['windowManagement'],
}

/**
 * The browser can't wait for an answer when a page asks for something: so the application is asked
 * about everything before a page opens.
 */
export async function grantPermissions(contents: WebContents, url: string) {
  const asked = Object.keys(names) as Permission[]
  const answers = await Promise.all(asked.map(name => isGranted(contents, name, url)))
  // One name may stand for several: media, when granted, gives audioCapture and videoCapture.
  const permissions = asked.filter((_, index) => answers[index]).flatMap(name => names[name]!)
  runningBrowser()!.connection.browser.post('Browser.grantPermissions', {
    origin: PAGE_ORIGIN,
    permissions,
  })
}

async function isGranted(contents: WebContents, permission: Permission, requestingUrl: string) {
  const { permissionCheck: check, permissionRequest: request } = defaultSession
  const origin = /^[^:]+:\/\/[^/]*/.exec(requestingUrl)?.[0] ?? ''
  const details = { requestingUrl, isMainFrame: true } as never
  // The check can refuse by itself; its yes still needs the request handler's, if there is one.
  if (check && !check(contents, permission, `${origin}/`, details)) return false
  if (!request) return true
  // Resolves only when the handler calls back, so one that never does keeps grantPermissions
  // waiting.
  return new Promise<boolean>(answer => request(contents, permission, answer, details))
}
