/*
 * Wraps a set of operations so that a test can steer them through the shared settings. The wrapped
 * ones are asynchronous, even where the operation itself is not.
 */
import { steering } from './settings'

/** Each operation notes its call, takes its time, and fails or hangs where a test wants it to. */
export function steered<Operations extends Record<string, (...args: never[]) => unknown>>(
  operations: Operations,
  prefix = '',
) {
  const entries = Object.entries(operations).map(([name, operation]) => {
    const path = prefix + name
    const call = async (...args: never[]) => {
      steering.noteCall(path, args.map(withoutSound))
      // Read at each call; later changes don't affect a call that is already waiting.
      const { slow, hanging, failing } = steering.settings
      if (hanging.includes(path)) return new Promise(() => {})
      await new Promise(resolve => setTimeout(resolve, slow[path] ?? 0))
      // The operation is not run, so a failure leaves the state untouched.
      if (failing.includes(path)) {
        const failure = new Error(`${path} failed`)
        throw Object.assign(failure, { code: 'bluetoothError', nativeCode: 11, recoverable: true })
      }
      return operation(...args)
    }
    return [name, call]
  })
  return Object.fromEntries(entries) as {
    [Name in keyof Operations]: (
      ...args: Parameters<Operations[Name]>
    ) => Promise<Awaited<ReturnType<Operations[Name]>>>
  }
}

/**
 * Notes the number of bytes in place of the sound. `Object` lets undefined or null be
 * destructured.
 */
function withoutSound(argument: unknown) {
  const { data, ...others } = Object(argument)
  return data instanceof Uint8Array ? { ...others, bytes: data.length } : argument
}
