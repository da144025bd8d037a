import type { Endpoints } from '../endpoints'
import { registerEnterprise } from './enterprise'

export function business(service: Endpoints) {
  registerEnterprise(service)
  return {}
}
