/*
 * Holds the permission handlers that the application sets, in fields that other modules can read,
 * on one shared session object.
 */
import type { Session } from 'electron'
import { emitterOf, offered } from './not-offered'

type PermissionCheck = Parameters<Session['setPermissionCheckHandler']>[0]
type PermissionRequest = Parameters<Session['setPermissionRequestHandler']>[0]

/** The one session that all windows share; downloads are announced here. */
class HostSession extends emitterOf('session') {
  /**
   * Null means that no handler is set, and passing null to the setter brings that state back.
   */
  permissionCheck: PermissionCheck = null
  permissionRequest: PermissionRequest = null

  setPermissionCheckHandler(handler: PermissionCheck) {
    this.permissionCheck = handler
  }

  setPermissionRequestHandler(handler: PermissionRequest) {
    this.permissionRequest = handler
  }
}

export const defaultSession = new HostSession()

export const session = offered('session', { defaultSession })
