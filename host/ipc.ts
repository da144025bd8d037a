import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent } from 'electron'
import { emitterOf } from './not-offered'

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown

/** The shell's end of the messages from pages. */
class HostIpcMain extends emitterOf('ipcMain') {
  readonly #handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler) {
    if (this.#handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    }
    this.#handlers.set(channel, handler)
  }

  removeHandler(channel: string) {
    this.#handlers.delete(channel)
  }

  receive(channel: string, event: IpcMainEvent, args: unknown[]) {
    this.emit(channel, event, ...args)
  }

  async answer(channel: string, event: IpcMainInvokeEvent, args: unknown[]): Promise<unknown> {
    try {
      const handler = this.#handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      return await handler(event, ...args)
    } catch (error) {
      console.error(`Error occurred in handler for '${channel}':`, error)
      throw error
    }
  }
}

export const ipcMain = new HostIpcMain() satisfies Pick<IpcMain, 'handle' | 'removeHandler'>
