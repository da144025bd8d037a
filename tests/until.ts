import { vi } from 'vitest'

/** Repeats a check until it holds; a busy machine may need a while for what usually takes a moment. */
export const until = <T>(check: () => T | Promise<T>) =>
  vi.waitFor(check, { timeout: 20_000, interval: 50 })
