import type { WebSocket } from 'ws'
import type { Accounts } from './accounts/accounts'
import type { AccountHandler } from './accounts/call'
import type { BusinessHandler, OpenBusinessHandler } from './business/call'
import type { HttpHandler, Opening } from './http'
import type { Store } from './store'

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
