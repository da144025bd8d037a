import { EventEmitter } from './emitter'
import type { Channel } from './messages'

type Listener = (event: object, ...args: unknown[]) => void

type Call = (...args: unknown[]) => unknown

interface Waiting {
  resolve(value: unknown): void
  reject(reason: unknown): void
}

/** `ipcRenderer` and `contextBridge` as a preload script knows them. */
export function createElectron({ post, onMessage }: Channel) {
  const events = new EventEmitter()
  const waiting = new Map<number, Waiting>()
  let lastCall = 0

  onMessage(message => {
    if (message[0] === 'event') {
      events.emit(message[1], { sender: ipcRenderer, ports: [] }, ...message[2])
      return
    }
    const [kind, id, value] = message
    const call = waiting.get(id)
    waiting.delete(id)
    if (kind === 'done') call?.resolve(value)
    else call?.reject(new Error(value))
  })

  const ipcRenderer = {
    send(channel: string, ...args: unknown[]) {
      post(['send', channel, cloneable(args)])
    },
    invoke(channel: string, ...args: unknown[]) {
      return new Promise<unknown>((resolve, reject) => {
        const id = ++lastCall
        post(['invoke', id, channel, cloneable(args)])
        waiting.set(id, { resolve, reject })
      })
    },
    on(channel: string, listener: Listener) {
      events.on(channel, listener)
      return ipcRenderer
    },
    removeListener(channel: string, listener: Listener) {
      events.off(channel, listener)
      return ipcRenderer
    },
    removeAllListeners(channel: string) {
      events.removeAll(channel)
      return ipcRenderer
    },
  }

  const contextBridge = {
    exposeInMainWorld(name: string, api: unknown) {
      if (Object.hasOwn(globalThis, name)) {
        throw new Error('Cannot bind an API on top of an existing property on the window object')
      }
      Object.defineProperty(globalThis, name, { value: freeze(copy(api)), enumerable: true })
    },
    executeInMainWorld({ func, args = [] }: { func: Call; args?: unknown[] }) {
      return copy(compile(func)(...args.map(copy)))
    },
  }

  return { ipcRenderer, contextBridge }
}

/** Refuses what Electron can't send either, such as functions and reactive objects. */
function cloneable(args: unknown[]) {
  try {
    return structuredClone(args)
  } catch {
    throw new Error('An object could not be cloned.')
  }
}

/** Only a function's text gets into the page's world: what it names from around itself is missing there. */
function compile(func: Call): Call {
  try {
    return new Function(`return (${func})`)()
  } catch (error) {
    // The policy of a page that has begun to load forbids it.
    if (!(error instanceof EvalError)) throw error
    throw new Error('not offered by the host layer: executeInMainWorld after the start of a page')
  }
}

/** What both worlds can hold without a copy. */
const shared = [Element, Blob]

/** How the browser names an object that it doesn't copy as a whole, such as a reactive one. */
const PROXY = /(#<Object>|\[object Array\]) could not be cloned/

/**
 * Copies a value into the other world as Electron does: functions are called across the border, errors
 * keep their message only, and objects lose their class.
 */
function copy(value: unknown): unknown {
  if (typeof value === 'function') return callAcross(value as Call)
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Promise) return value.then(copy, fail)
  if (value instanceof Error) return new Error(value.message)
  if (shared.some(type => value instanceof type)) return value
  try {
    return structuredClone(value)
  } catch (error) {
    if (PROXY.test(String(error))) throw new Error('An object could not be cloned.')
  }
  if (Array.isArray(value)) return value.map(copy)
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, copy(item)]))
}

function callAcross(call: Call): Call {
  return (...args) => {
    try {
      return copy(call(...args.map(copy)))
    } catch (error) {
      return fail(error)
    }
  }
}

function fail(error: unknown): never {
  throw copy(error)
}

/** An API that a page is given can't be changed by it. */
function freeze(value: unknown): unknown {
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value
  for (const item of Object.values(value)) freeze(item)
  return Object.freeze(value)
}
