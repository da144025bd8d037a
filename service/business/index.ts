import type { Endpoints } from '../endpoints'

export function business(_service: Endpoints) {
  return {}
}
