/** Runs in every window before its page and hands it `desktopBridge`. */
import { contextBridge, ipcRenderer } from 'electron'
import { contract, type DesktopBridge } from './contract'
import { launchSettings } from './launch-settings'
import {
  type CommandResult,
  isOperation,
  type Local,
  type Operation,
  type Operations,
  type Reply,
} from './operations'

const { system, service } = launchSettings(process.argv)

/**
 * Values that need no message, nested under the same names as in the contract, because `build`
 * looks them up by name at each level.
 */
const locals = {
  platform: system ?? process.platform,
  versions: {
    node: process.versions.node,
    chrome: process.versions.chrome,
    electron: process.versions.electron,
  },
  app: { getArch: () => process.arch },
  update: {
    removeAllListeners() {
      for (const [name, { kind }] of Object.entries(contract.update)) {
        // The channel must match the one that `build` makes, such as `update.onProgress`. The
        // kinds in the contract choose the channels, so an event added to the namespace is covered
        // too.
        if (kind === 'event') ipcRenderer.removeAllListeners(`update.${name}`)
      }
    },
  },
} satisfies Pick<DesktopBridge, 'platform' | 'versions'> & {
  app: Pick<DesktopBridge['app'], 'getArch'>
  update: Pick<DesktopBridge['update'], 'removeAllListeners'>
}

type Listener = (payload: unknown) => void

function subscribe(channel: string, listener: Listener) {
  // The wrapper keeps Electron's event object from the page. Removal needs this same function, so
  // each subscription holds its own.
  const pass = (_: unknown, payload: unknown) => listener(payload)
  ipcRenderer.on(channel, pass)
  return () => {
    ipcRenderer.removeListener(channel, pass)
  }
}

/** Tells the shell when the window's first listener comes and when its last one goes. */
function createFeed(channel: string) {
  let listeners = 0
  return (listener: Listener) => {
    // Listening begins before the shell is told, so a payload sent in answer to that notice finds
    // its listener. Clearing `unsubscribe` makes a second call do nothing; otherwise it would
    // lower the count twice.
    let unsubscribe: (() => void) | undefined = subscribe(channel, listener)
    if (++listeners === 1) ipcRenderer.send(channel, true)
    return () => {
      if (!unsubscribe) return
      unsubscribe()
      unsubscribe = undefined
      if (--listeners === 0) ipcRenderer.send(channel, false)
    }
  }
}

/**
 * The shell answers a failure with a record instead of rejecting; here it becomes an error with
 * that message.
 */
async function ask(channel: string, value: unknown) {
  const reply: Reply = await ipcRenderer.invoke(channel, value)
  if ('failure' in reply) throw new Error(reply.failure)
  return reply.value
}

function createOperation(operation: Exclude<Operation, Local<unknown>>, channel: string) {
  if (operation.kind === 'event') return (listener: Listener) => subscribe(channel, listener)
  if (operation.kind === 'feed') return createFeed(channel)

  // An `unserved` operation takes the `ask` path too: its channel has no handler, so `invoke`
  // rejects.
  const call = operation.kind === 'send' ? ipcRenderer.send.bind(ipcRenderer) : ask
  const pack = 'pack' in operation ? operation.pack : undefined
  if (!pack) return (value: unknown) => call(channel, value)
  return (...args: unknown[]) => call(channel, pack(...(args as never[])))
}

function build(operations: Operations, locals: Record<string, unknown>, path = ''): object {
  const entries = Object.entries(operations).map(([name, entry]) => {
    const own = locals[name]
    // `Object(undefined)` gives an empty object, so a namespace without locals is walked the same
    // way.
    if (!isOperation(entry)) return [name, build(entry, Object(own), `${path}${name}.`)]
    return [name, entry.kind === 'local' ? own : createOperation(entry, `${path}${name}`)]
  })
  return Object.fromEntries(entries)
}

/**
 * Gives dotted paths such as `headset.recorder.start`. `install` needs them because the built
 * functions no longer show their kind.
 */
function pathsOfCommands(operations: Operations, path = ''): string[] {
  return Object.entries(operations).flatMap(([name, entry]) => {
    if (!isOperation(entry)) return pathsOfCommands(entry, `${path}${name}.`)
    return entry.kind === 'command' ? [`${path}${name}`] : []
  })
}

/**
 * Runs in the page's own world, so it uses nothing from outside: an error that crosses the worlds
 * keeps its message only, and a command's error has to keep its code as well.
 */
function install(bridge: object, commands: string[]) {
  const invokeHeadset =
    (command: (...args: unknown[]) => Promise<CommandResult<unknown>>) =>
    async (...args: unknown[]) => {
      const result = await command(...args)
      if (result.ok) return result.value
      throw Object.assign(new Error(result.error.message), result.error)
    }
  const finish = (node: object, path: string): object =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(node).map(([name, entry]) => {
          if (commands.includes(path + name)) return [name, invokeHeadset(entry)]
          // `Object(entry) === entry` holds for objects and functions only, so a string such as
          // `platform` passes through unchanged.
          return [
            name,
            Object(entry) === entry && typeof entry !== 'function'
              ? finish(entry, `${path}${name}.`)
              : entry,
          ]
        }),
      ),
    )
  // Without `writable` or `configurable` the page can't reassign or delete the property, and
  // `finish` has frozen each level below it.
  Object.defineProperty(globalThis, 'desktopBridge', {
    value: finish(bridge, ''),
    enumerable: true,
  })
}

if (service) contextBridge.exposeInMainWorld('localServiceHost', service)
contextBridge.executeInMainWorld({
  func: install,
  args: [build(contract, locals), pathsOfCommands(contract)],
})
