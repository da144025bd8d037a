import type { Endpoints } from '../endpoints'

/** The speech and translation platform: its token service and sockets. */
export function platform(_service: Endpoints) {
  return {}
}
