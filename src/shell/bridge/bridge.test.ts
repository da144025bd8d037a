import { EventEmitter } from 'node:events'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { DesktopBridge } from './contract'
import type { HeadsetInvokeResult } from './types/headset'

/** Both ends of the messages in one process; `from` is the page that sends. */
const link = vi.hoisted(() => ({
  from: { url: 'app://suite/main.html', sender: {} as object },
  handlers: new Map<string, (event: object, value: unknown) => unknown>(),
}))

vi.mock('electron', async () => {
  const { EventEmitter } = await import('node:events')
  const shell = new EventEmitter()
  const page = new EventEmitter()
  const event = () => ({ sender: link.from.sender, senderFrame: { url: link.from.url } })
  return {
    app: { isPackaged: true },
    protocol: {},
    BrowserWindow: {},
    ipcMain: Object.assign(shell, {
      handle: (channel: string, handler: () => unknown) => link.handlers.set(channel, handler),
      removeHandler: (channel: string) => link.handlers.delete(channel),
    }),
    ipcRenderer: Object.assign(page, {
      send: (channel: string, value: unknown) => shell.emit(channel, event(), value),
      invoke: async (channel: string, value: unknown) => {
        const handler = link.handlers.get(channel)
        if (!handler) throw new Error(`No handler registered for '${channel}'`)
        return handler(event(), value)
      },
    }),
    contextBridge: {
      // Only the function's text reaches the page.
      executeInMainWorld: ({ func, args }: { func: (...args: unknown[]) => void; args: [] }) =>
        new Function(`return (${func})`)()(...args),
    },
  }
})

let bridge: DesktopBridge
let toPage: EventEmitter
let serve: typeof import('./serve').serve
let listenersOf: typeof import('./listeners-of').listenersOf

beforeAll(async () => {
  await import('./preload')
  bridge = globalThis.desktopBridge!
  serve = (await import('./serve')).serve
  listenersOf = (await import('./listeners-of')).listenersOf
  link.from.sender = mainPage.sender = new EventEmitter()
  toPage = (await import('electron')).ipcRenderer as unknown as EventEmitter
  const { setMainWindow } = await import('../windows')
  setMainWindow({ isDestroyed: () => false, webContents: link.from.sender } as never)
})

const mainPage = { ...link.from }
beforeEach(() => {
  link.from = mainPage
  vi.spyOn(console, 'error').mockReturnValue()
})

it('answers requests with the value or with the error text alone', async () => {
  serve('shortcut', {
    getConfig: () => ({ version: 1, shortcuts: {} }),
    saveConfig: async () => {
      throw new Error('disk full')
    },
    resetConfig: () => ({ ok: true }),
    getRegistrationStatus: () => Promise.reject(new Error('no')),
    setRecording() {},
    onOpenSi() {},
  })
  await expect(bridge.shortcut.getConfig()).resolves.toEqual({ version: 1, shortcuts: {} })
  await expect(bridge.shortcut.saveConfig({ version: 1, shortcuts: {} })).rejects.toThrow(
    /^disk full$/,
  )
  await expect(bridge.window.isMouseInside()).rejects.toThrow()
})

it.each([
  { url: 'https://example.com/', sender: mainPage.sender, answered: [], who: 'a foreign page' },
  { url: 'app://suite.evil/', sender: mainPage.sender, answered: [], who: 'a similar address' },
  { url: mainPage.url, sender: {}, answered: ['getConfig'], who: 'another window' },
])('refuses $who what it may not call', async ({ url, sender, answered }) => {
  const called: string[] = []
  const note = (name: string) => () => {
    called.push(name)
    return { ok: true } as never
  }
  serve('shortcut', {
    getConfig: note('getConfig'),
    saveConfig: note('saveConfig'),
    resetConfig: note('resetConfig'),
    getRegistrationStatus: note('getRegistrationStatus'),
    setRecording: note('setRecording'),
    onOpenSi: note('onOpenSi'),
  })
  serve('activeTask', {
    confirmClose: note('confirmClose'),
    allowClose: note('allowClose'),
    cancelClose: note('cancelClose'),
    onCloseRequest: note('onCloseRequest'),
  })
  link.from = { url, sender }
  await Promise.allSettled([
    bridge.shortcut.getConfig(),
    bridge.shortcut.saveConfig({ version: 1, shortcuts: {} }),
    bridge.activeTask.allowClose(),
  ])
  expect(called).toEqual(answered)
})

it('sends several arguments as one record, to the newest handler only', () => {
  const calls: unknown[] = []
  const pins = (copy: string) => ({
    ...(Object.fromEntries(
      ['create', 'close', 'closeAll', 'getCount', 'saveImage', 'showMenu', 'copyImage'].map(
        name => [name, () => {}],
      ),
    ) as object),
    resize: (size: unknown) => calls.push([copy, size]),
    move: () => {},
    menu: { ready() {}, action: (choice: unknown) => calls.push([copy, choice]), close() {} },
  })
  serve('pin', pins('old') as never)
  serve('pin', pins('new') as never)
  bridge.pin.resize('pin-1', 300, 200)
  bridge.pin.menu.action('pin-1', { type: 'copyText', format: 'both' })
  expect(calls).toEqual([
    ['new', { id: 'pin-1', width: 300, height: 200 }],
    ['new', { pinId: 'pin-1', action: { type: 'copyText', format: 'both' } }],
  ])
})

it('raises a headset failure with all its fields and counts the listeners of its sound', async () => {
  const subscriptions: boolean[] = []
  const refuse = (): HeadsetInvokeResult<never> => ({
    ok: false,
    error: {
      name: 'BluetoothManagerError',
      code: 'invalidArgument',
      message: 'deviceId must be a non-empty string',
      recoverable: false,
    },
  })
  serve('headset', {
    connect: refuse,
    refresh: () => ({ ok: true, value: [] }),
    onData: (isListening: boolean) => void subscriptions.push(isListening),
  } as never)

  await expect(bridge.headset.refresh()).resolves.toEqual([])
  const error = await bridge.headset.connect(' ').catch(error => error)
  expect(error).toBeInstanceOf(Error)
  expect(error).toMatchObject({ code: 'invalidArgument', recoverable: false })

  const heard: unknown[] = []
  const first = bridge.headset.onData(frame => heard.push(frame))
  const second = bridge.headset.onData(frame => heard.push(frame))
  toPage.emit('headset.onData', {}, 'frame')
  first()
  first()
  toPage.emit('headset.onData', {}, 'frame')
  second()
  toPage.emit('headset.onData', {}, 'frame')
  expect(heard).toHaveLength(3)
  expect(subscriptions).toEqual([true, false])
})

it('knows who listens to a feed until the page is replaced, crashes or stops', () => {
  const page = mainPage.sender as EventEmitter
  serve('si', { onMouseInsideChange() {} } as never)
  const listen = () => bridge.si.onMouseInsideChange(() => {})
  const isHeard = () => listenersOf('si.onMouseInsideChange').size > 0
  for (const end of ['did-navigate', 'render-process-gone', 'destroyed']) {
    const stop = listen()
    expect(isHeard()).toBe(true)
    page.emit(end)
    expect(isHeard(), end).toBe(false)
    stop()
  }
  const stop = listen()
  expect(isHeard()).toBe(true)
  stop()
  expect(isHeard()).toBe(false)
})

it('removes every update listener of the window at once, and no others', () => {
  const heard: string[] = []
  bridge.update.onProgress(() => heard.push('progress'))
  bridge.update.onError(() => heard.push('error'))
  bridge.lang.onLangChanged(() => heard.push('language'))
  bridge.update.removeAllListeners()
  for (const name of ['update.onProgress', 'update.onError', 'lang.onLangChanged']) {
    toPage.emit(name, {}, {})
  }
  expect(heard).toEqual(['language'])
})
