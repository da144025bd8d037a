import type { Endpoints } from '../endpoints'
import { choice, filledText } from '../fields'
import { ok } from '../reply'

export interface Update {
  /** "0" none, "1" optional, "2" forced. */
  update: '0' | '1' | '2'
  latestVersion: string
  latestVersionUrl: string
  latestVersionInfoMap?: { zh_CN?: string; en?: string }
}

const platforms = ['windows', 'linux', 'unknown', 'mac', 'mac-arm64', 'mac-x64'] as const

export function registerVersionCheck({ openBusiness }: Endpoints) {
  let offered: Update | undefined

  openBusiness('/business/v1/version/check', ({ fields }) => {
    filledText(fields, 'version')
    choice(fields, 'platform', platforms)
    return ok(offered)
  })

  return {
    /** Offers this update from now on; without one, the application is up to date. */
    offerUpdate(update?: Update) {
      offered = update
    },
  }
}
