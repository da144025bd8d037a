/*
 * Registers the shell's side of the contract on `ipcMain`. `serve` takes the handlers of a
 * namespace, `serveAll` walks them alongside the contract to build dotted channel names, and
 * `serveOne` puts the sender check before each handler. Sends and feeds end there, while requests
 * and commands go back as a `Reply`. The types work out from the contract which handlers a
 * namespace must supply.
 */
import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron'
import { messageOf } from '@/common/error-message'
import { isOwnPage } from '../pages'
import { mainWindow } from '../windows'
import { contract } from './contract'
import { noteListening } from './listeners-of'
import {
  type Command,
  type CommandResult,
  type Feed,
  isOperation,
  type Operation,
  type Operations,
  type Reply,
  type Request,
  type Send,
} from './operations'

/**
 * Events, locals and unserved operations come out as `never`, and so does a group made only of
 * them, such as `tazu.sessionContext`. A feed's handler is told whether the page now listens.
 */
type Handler<O> =
  O extends Send<unknown[], infer Value>
    ? (value: Value, sender: WebContents) => void
    : O extends Request<unknown[], infer Value, infer Answer>
      ? (value: Value, sender: WebContents) => Answer | Promise<Answer>
      : O extends Command<unknown[], infer Value, infer Answer>
        ? (
            value: Value,
            sender: WebContents,
          ) => CommandResult<Answer> | Promise<CommandResult<Answer>>
        : O extends Feed<unknown>
          ? (isListening: boolean, sender: WebContents) => void
          : O extends Operation
            ? never
            : [keyof Handlers<O>] extends [never]
              ? never
              : Handlers<O>

/** One handler for each operation that needs the shell. */
export type Handlers<O> = {
  [Name in keyof O as [Handler<O[Name]>] extends [never] ? never : Name]: Handler<O[Name]>
}

type AnyHandler = (value: unknown, sender: WebContents) => unknown
interface AnyHandlers {
  [name: string]: AnyHandler | AnyHandlers
}

/**
 * Answers the pages' calls of one namespace. Serving it again replaces the earlier handlers.
 * Messages from anywhere but the application's own pages are refused, and so are those from other
 * windows than the main window where the contract says so.
 */
export function serve<Namespace extends keyof typeof contract>(
  namespace: Namespace,
  handlers: Handlers<(typeof contract)[Namespace]>,
) {
  serveAll(contract[namespace] as Operations, handlers as AnyHandlers, namespace)
}

function serveAll(operations: Operations, handlers: AnyHandlers, path: string) {
  // The loop follows the handlers, not the contract, so a name that the contract lacks throws
  // here.
  for (const [name, handler] of Object.entries(handlers)) {
    const operation = operations[name]
    const channel = `${path}.${name}`
    if (!operation) throw new Error(`No operation of the bridge: ${channel}`)
    if (typeof handler !== 'function') serveAll(operation as Operations, handler, channel)
    else if (isOperation(operation)) serveOne(operation, channel, handler)
  }
}

function serveOne(operation: Operation, channel: string, handler: AnyHandler) {
  const onlyMain = 'from' in operation && operation.from === 'main'
  // Runs for each message, so the sender is compared with the main window of that moment.
  const mayCall = (event: IpcMainEvent | IpcMainInvokeEvent) =>
    isOwnPage(event.senderFrame?.url) && (!onlyMain || event.sender === mainWindow()?.webContents)

  if (operation.kind === 'send' || operation.kind === 'feed') {
    // `on` adds a listener each time; without this, a namespace served twice would run both
    // handlers.
    ipcMain.removeAllListeners(channel)
    ipcMain.on(channel, async (event, value: unknown) => {
      if (!mayCall(event)) return console.error(`[Security] Refused ${channel}`)
      // Noted before the handler runs, so a handler that asks `listenersOf` finds the page already
      // added or removed.
      if (operation.kind === 'feed') noteListening(channel, event.sender, value === true)
      try {
        await handler(value, event.sender)
      } catch (error) {
        console.error(`[bridge] ${channel} failed:`, error)
      }
    })
    return
  }

  // `handle` throws when the channel already has a handler.
  ipcMain.removeHandler(channel)
  ipcMain.handle(channel, async (event, value: unknown): Promise<Reply> => {
    if (!mayCall(event)) {
      console.error(`[Security] Refused ${channel}`)
      return { failure: `${channel} is not open to this page` }
    }
    try {
      // A command's `{ ok: false }` record travels inside `value`: `ask` unwraps the reply, then
      // `invokeHeadset` reads the record.
      return { value: await handler(value, event.sender) }
    } catch (error) {
      return { failure: messageOf(error) }
    }
  })
}
