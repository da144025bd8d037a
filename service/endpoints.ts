import type { WebSocket } from 'ws'
import { accounts } from './accounts'
import type { Accounts } from './accounts/accounts'
import type { AccountHandler } from './accounts/call'
import { business } from './business'
import type { BusinessHandler, OpenBusinessHandler } from './business/call'
import { files } from './files'
import type { HttpHandler, Opening } from './http'
import { platform } from './platform'
import { records } from './records'
import type { Store } from './store'
import { termbases } from './termbases'
import { web } from './web'

/**
 * What the service answers, by area. Each area is a function that registers its paths and returns
 * the switches by which tests steer it; they appear as `service.control.<area>`.
 */
export const areas = { accounts, business, termbases, files, web, platform, records }

export type Switches = { [Area in keyof typeof areas]: ReturnType<(typeof areas)[Area]> }

export type SocketHandler = (socket: WebSocket, opening: Opening) => void

/** What an area gets to register its paths. A path that ends in "/*" takes everything below it. */
export interface Endpoints {
  readonly origin: string
  readonly accounts: Accounts
  readonly store: Store
  /** One line for the person who runs the service. */
  log(line: string): void
  /** Calls back when a test wants everything before to be forgotten. */
  onReset(listener: () => void): void
  http(path: string, handler: HttpHandler): void
  socket(path: string, handler: SocketHandler): void
  /** An enciphered POST of the account service; `path` is the one below its base address. */
  account(path: string, handler: AccountHandler): void
  /** A signed POST of the business API that needs a signed-in user. */
  business(path: string, handler: BusinessHandler): void
  /** The same, answered for signed-out clients too. */
  openBusiness(path: string, handler: OpenBusinessHandler): void
}
