import { net } from './net'
import { emitterOf, offered } from './not-offered'
import { protocol } from './protocol'

/** The one session that all windows share; downloads are announced here. */
class HostSession extends emitterOf('session') {
  readonly protocol = protocol
  readonly fetch = net.fetch

  /** The layer grants its own pages what they need when it starts. */
  setPermissionRequestHandler() {}

  setPermissionCheckHandler() {}
}

export const defaultSession = new HostSession()

export const session = offered('session', { defaultSession })
