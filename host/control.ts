/*
 * Lets a test steer the application over Node's IPC channel. A message names a command from one
 * table and carries its arguments; the reply repeats the call number, so that replies may overtake
 * each other, and brings either the value or the error as text. Commands that concern one window
 * look it up by its URL. Nothing listens unless the process is under test.
 */
import { once } from 'node:events'
import { app } from './app'
import { answers } from './dialog'
import { pressShortcut } from './global-shortcut'
import { powerMonitor } from './power-monitor'
import { openRelay } from './relay'
import { browser, runningBrowser } from './runtime'
import { type SimulatedDisplay, screen } from './screen'
import { setScreenAccess, setSystemDark } from './system-preferences'
import { opened, underTest } from './test-record'
import { openTrays } from './tray'
import { dock, windows } from './window-list'

/** What a test may ask of the application from outside; `tests/app.ts` sends these. */
const commands = {
  endpoint: async () => openRelay((await browser).connection),
  quit: () => app.quit(),
  end: () => app.exit(),
  kill() {
    // The browser goes first, since nothing runs here after the process has killed itself. SIGKILL
    // leaves neither of them time to clean up.
    runningBrowser()?.process.kill('SIGKILL')
    process.kill(process.pid, 'SIGKILL')
  },
  activate: () => void app.emit('activate', {}, windows.size > 0),
  opened: () => opened,
  async crash(url: string) {
    const { webContents } = find(url)
    webContents.forcefullyCrashRenderer()
    await once(webContents, 'render-process-gone')
  },
  close: (url: string) => find(url).close(),
  answer: (answer: number | string[] | null) => void answers.push(answer),
  press: pressShortcut,
  trays: () => openTrays().map(tray => tray.describe()),
  chooseInTray: (label: string) => openTrays().at(-1)?.choose(label),
  dark: setSystemDark,
  screenAccess: setScreenAccess,
  endSession() {
    for (const window of windows) window.emit('session-end', { reasons: ['shutdown'] })
  },
  displays: (displays: SimulatedDisplay[]) => screen.simulate(displays),
  isDockHidden: () => dock.isHidden,
  power: (event: 'suspend' | 'resume') => void powerMonitor.emit(event),
  windows: () =>
    [...windows].map(window => ({
      url: window.webContents.getURL(),
      bounds: window.getBounds(),
      visible: window.isVisible() && !window.isMinimized(),
      minimized: window.isMinimized(),
      maximized: window.isMaximized(),
      fullScreen: window.isFullScreen(),
      focused: window.isFocused(),
    })),
}

export type Commands = typeof commands

interface Call {
  call: number
  command: keyof Commands
  args: unknown[]
}

function find(url: string) {
  // A part of the URL is enough; where several windows match, the first in `windows` counts.
  const window = [...windows].find(item => item.webContents.getURL().includes(url))
  if (!window) throw new Error(`No window shows ${url}`)
  return window
}

export function acceptCommands() {
  if (!underTest) return
  process.on('message', async ({ call, command, args }: Call) => {
    try {
      const run = commands[command] as (...args: unknown[]) => unknown
      // Awaited inside the `try`, so that a command that rejects is answered like one that throws.
      // An unknown command ends up there too, as calling `undefined` throws.
      process.send!({ call, value: await run(...args) })
    } catch (error) {
      process.send!({ call, error: String(error) })
    }
  })
  // The open channel alone must not keep the application running.
  process.channel?.unref()
  // The test has ended without a word.
  process.once('disconnect', () => app.exit())
}
