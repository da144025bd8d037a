/*
 * Runs the close protocol against a fake window and fake timers, once as Windows and once as
 * macOS. A stubbed `serve` hands the test the protocol's `onCloseRequest`, with which it plays the
 * page that starts to listen, and `isAlive` stands for the page's answer to the sign-of-life
 * script. Both ways of ending, the close callback and `hide`, lead to the same mock, so one
 * expectation fits both platforms.
 */
import { EventEmitter } from 'node:events'
import type { BrowserWindow } from 'electron'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * Mock factories are hoisted above the imports, so the state they refer to must be hoisted as
 * well.
 */
const shell = vi.hoisted(() => ({
  isMac: false,
  window: undefined as BrowserWindow | undefined,
  setListening: (_isListening: boolean) => {},
}))
vi.mock('electron', () => ({ app: {} }))
vi.mock('./system', () => ({
  get isMac() {
    return shell.isMac
  },
}))
vi.mock('./windows', () => ({ mainWindow: () => shell.window, sendTo() {} }))
vi.mock('./bridge/serve', () => ({
  serve(_: string, { onCloseRequest }: { onCloseRequest: typeof shell.setListening }) {
    shell.setListening = onCloseRequest
  },
}))

/** Closed, or on macOS hidden. */
const end = vi.fn()
const isAlive = vi.fn()

function createWindow() {
  const webContents = Object.assign(new EventEmitter(), {
    mainFrame: { executeJavaScript: isAlive },
    forcefullyCrashRenderer: () => webContents.emit('render-process-gone'),
    reload() {},
  })
  const window = Object.assign(new EventEmitter(), {
    webContents,
    isFullScreen: () => false,
    hide: end,
    close: () => window.emit('close', { preventDefault() {} }),
  })
  return window as unknown as BrowserWindow
}

beforeEach(() => {
  vi.useFakeTimers()
  // Leave to quit is never withdrawn within a loaded module, so each test needs a fresh copy.
  vi.resetModules()
  end.mockReset()
  isAlive.mockReset().mockResolvedValue(0)
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

describe.each([
  ['Windows', false],
  ['macOS', true],
])('a click on Close on %s', (_, isMac) => {
  let window: BrowserWindow
  beforeEach(async () => {
    const { guardMainWindow, serveCloseProtocol } = await import('./close-protocol')
    window = createWindow()
    Object.assign(shell, { isMac, window })
    serveCloseProtocol()
    guardMainWindow(window, end)
  })

  it('waits five seconds for a page that never listens', async () => {
    window.close()
    await vi.advanceTimersByTimeAsync(4900)
    expect(end).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(100)
    expect(end).toHaveBeenCalledOnce()
  })

  it('waits for the user as long as they like, but not for a page that hangs', async () => {
    shell.setListening(true)
    window.close()
    await vi.advanceTimersByTimeAsync(3_600_000)
    isAlive.mockReturnValue(new Promise(() => {}))
    window.close()
    // The answer to the first close stopped its beats. The second close starts new ones, and the
    // twentieth beat of 500 ms reaches the limit of 10,000.
    await vi.advanceTimersByTimeAsync(9900)
    expect(end).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(100)
    expect(end).toHaveBeenCalledOnce()
  })
})
