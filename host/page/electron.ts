import { EventEmitter } from './emitter'
import type { Channel } from './messages'

type Listener = (event: object, ...args: unknown[]) => void

interface Call {
  resolve(value: unknown): void
  reject(reason: unknown): void
}

/** `ipcRenderer` and `contextBridge` as a preload script knows them. */
export function createElectron({ post, onMessage }: Channel) {
  const events = new EventEmitter()
  const waiting = new Map<number, Call>()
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
    once(channel: string, listener: Listener) {
      events.once(channel, listener)
      return ipcRenderer
    },
    off(channel: string, listener: Listener) {
      events.off(channel, listener)
      return ipcRenderer
    },
    removeAllListeners(channel?: string) {
      events.removeAll(channel)
      return ipcRenderer
    },
    listenerCount: (channel: string) => events.count(channel),
  }
  Object.assign(ipcRenderer, { addListener: ipcRenderer.on, removeListener: ipcRenderer.off })

  const contextBridge = {
    exposeInMainWorld(name: string, api: unknown) {
      if (Object.hasOwn(globalThis, name)) {
        throw new Error('Cannot bind an API on top of an existing property on the window object')
      }
      Object.defineProperty(globalThis, name, { value: expose(api), enumerable: true })
    },
    executeInMainWorld({
      func,
      args = [],
    }: {
      func: (...args: unknown[]) => unknown
      args?: unknown[]
    }) {
      return expose(func(...args.map(expose)))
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

/** Copies an API as Electron does: frozen, and with errors that keep their message only. */
function expose(value: unknown): unknown {
  if (typeof value === 'function') {
    return (...args: unknown[]) => {
      try {
        const result = value(...args)
        return result instanceof Promise ? result.then(expose, fail) : expose(result)
      } catch (error) {
        return fail(error)
      }
    }
  }
  if (!isPlain(value)) return value
  if (Array.isArray(value)) return value.map(expose)
  const copy = Object.entries(value).map(([key, item]) => [key, expose(item)])
  return Object.freeze(Object.fromEntries(copy))
}

function isPlain(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
}

function fail(error: unknown): never {
  throw error instanceof Error ? new Error(error.message) : expose(error)
}
