import type { Endpoints } from '../endpoints'

export function accounts(_service: Endpoints) {
  return {}
}
