import type { GlobalShortcut } from 'electron'
import { grabKeys } from './desktop'
import { parseAccelerator } from './desktop/keys'
import { offered } from './not-offered'

interface Registration {
  press(): void
  release(): void
}

const registrations = new Map<string, Registration>()

/** Key combinations that reach the application while another one has the focus. */
export const globalShortcut = offered('globalShortcut', {
  register(accelerator: string, press: () => void) {
    const keys = parseAccelerator(accelerator)
    if (!keys || registrations.has(accelerator)) return false
    registrations.set(accelerator, { press, release: grabKeys(keys, press) })
    return true
  },
  unregisterAll() {
    for (const { release } of registrations.values()) release()
    registrations.clear()
  },
}) satisfies Pick<GlobalShortcut, 'register' | 'unregisterAll'>

/** A test in place of the keyboard. */
export function pressShortcut(accelerator: string) {
  const registration = registrations.get(accelerator)
  if (!registration) throw new Error(`Nothing listens to ${accelerator}`)
  registration.press()
}
