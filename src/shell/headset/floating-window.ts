/** The small window that shows an AI interpretation over whatever the user is doing. */
import { type BrowserWindow, type Rectangle, screen } from 'electron'
import { openBareWindow } from '../bare-window'
import type { AiSimulFloatingOptions } from '../bridge/contract'
import { JsonFile } from '../json-file'
import { openPage, pagePreferences } from '../pages'
import { onRest, panel, showOverFullScreen, watchCursor } from '../window-habits'
import { bringForward, mainWindow, sendTo } from '../windows'
import { fitBounds, MIN_BOUNDS, readBounds } from './floating-bounds'

const SAVE_DELAY = 300
const PAGE_PATH = '/ai-simultaneous-interpretation'

export const DEFAULT_FLOATING_OPTIONS: AiSimulFloatingOptions = {
  displayLanguage: 'bilingual',
  displayContent: 'bilingual',
}

const file = new JsonFile('ai-simul-floating-window.json', readBounds, { indented: false })

/**
 * The one window that counts. Handlers and waiting calls compare their own window with it, so
 * those of a replaced window do nothing.
 */
let current: BrowserWindow | undefined
/** Settles when the current window's page has loaded. */
let loading: Promise<void> = Promise.resolve()
/** What the page is to show, also of choices made while it was loading. */
let display = DEFAULT_FLOATING_OPTIONS
/**
 * There is one listener at a time: setting another replaces it.
 */
let tellVisibility: (visible: boolean) => void = () => {}

export function setAiSimulFloatingVisibilityListener(listener: (visible: boolean) => void) {
  tellVisibility = listener
}

export const isAiSimulFloatingWindowVisible = () => isCurrent(current) && current.isVisible()

/** Rejects when the page can't be loaded; there is no window then. */
export async function openAiSimulFloatingWindow(
  options: AiSimulFloatingOptions = DEFAULT_FLOATING_OPTIONS,
) {
  display = options
  if (!isCurrent(current)) return create()
  // Held across the wait, as the window can be closed or replaced meanwhile; it is then not shown
  // again. If the load fails, this call rejects as well.
  const window = current
  await loading
  if (isCurrent(window)) showAgain(window)
}

export function updateAiSimulFloatingDisplay(options: AiSimulFloatingOptions) {
  display = options
  sendDisplay(current)
}

export function closeAiSimulFloatingWindow() {
  const window = current
  // Forgotten before it is destroyed, so that a load still under way counts as given up and ends
  // without an error. The 'closed' handler reports false as well, so the listener must bear
  // hearing it twice.
  current = undefined
  if (window && !window.isDestroyed()) window.destroy()
  tellVisibility(false)
}

export const hasAiSimulFloatingWindow = () => isCurrent(current)

export function restoreAiSimulMainWindowIfHidden() {
  const main = mainWindow()
  if (main && (main.isMinimized() || !main.isVisible())) bringForward(main)
}

/** The questions of a session are asked in the main window. */
export const focusMainWindowForAiSimulPrompt = () => bringForward(mainWindow())

export function openAiSimulListeningSettings() {
  const main = mainWindow()
  bringForward(main)
  sendTo(main, 'aiSimultaneousInterpretation.onEvent', {
    type: 'mainWindowAction',
    action: 'openListeningSettings',
  })
  sendTo(main, 'si.onNavigateMainWindow', { path: PAGE_PATH })
}

/**
 * Electron throws when most methods of a destroyed window are called, so this is asked after every
 * wait and in late events before the window is touched.
 */
const isCurrent = (window: BrowserWindow | undefined): window is BrowserWindow =>
  !!window && window === current && !window.isDestroyed()

async function create() {
  const stored = file.read()
  const { x, y, width, height } = stored
  // A window with no remembered position opens on the primary display, any other on the display
  // that its bounds match most closely.
  const { workArea } =
    x === undefined || y === undefined
      ? screen.getPrimaryDisplay()
      : screen.getDisplayMatching({ x, y, width, height })
  const window = openBareWindow({
    ...fitBounds(stored, workArea),
    ...panel,
    minWidth: MIN_BOUNDS.width,
    minHeight: MIN_BOUNDS.height,
    show: false,
    resizable: true,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: false,
    webPreferences: { ...pagePreferences, backgroundThrottling: false },
  })
  // Nothing is awaited between here and the setting of loading below, so a second open can't find
  // this window together with the load of an earlier one.
  current = window
  showOverFullScreen(window)

  watchCursor(window, inside => {
    if (!isCurrent(window)) return
    sendTo(window, 'aiSimultaneousInterpretation.onEvent', { type: 'floatingMouseInside', inside })
  })
  onRest(window, keepBounds, SAVE_DELAY)
  // The window is created hidden and appears only when its page has something to draw, so no empty
  // frame is seen. One that was closed before that is left alone.
  window.once('ready-to-show', () => {
    if (!isCurrent(window)) return
    window.show()
    tellVisibility(true)
  })
  window.once('closed', () => {
    // A window that was opened since then stays visible.
    if (current !== window && current) return
    current = undefined
    tellVisibility(false)
  })
  // Without its page the window is of no use. Destroying it sets off 'closed', which clears
  // current and tells the listener.
  window.webContents.on('render-process-gone', () => {
    window.destroy()
    restoreAiSimulMainWindowIfHidden()
  })

  loading = load(window)
  await loading
  // Reads display only now, so the page gets the latest choice and not the one it was opened with.
  sendDisplay(window)
}

async function load(window: BrowserWindow) {
  try {
    await openPage(window, 'ai-simul-floating')
  } catch (error) {
    // Closed before its page was there: nobody waits for it any more.
    if (!isCurrent(window)) return
    // Once destroyed, the window no longer passes isCurrent, so the next open creates a new one.
    window.destroy()
    throw error
  }
}

function showAgain(window: BrowserWindow) {
  if (window.isMinimized()) window.restore()
  if (window.isMaximized()) window.unmaximize()
  if (window.isFullScreen()) window.setFullScreen(false)
  const bounds = window.getBounds()
  // Displays can have changed since the window was last placed. On a work area from 0 to 1920, a
  // window 744 wide at x 1500 moves to 1176. One that fits already is not touched.
  const fitting = fitBounds(bounds, screen.getDisplayMatching(bounds).workArea)
  const sides = ['x', 'y', 'width', 'height'] as const
  if (sides.some(side => bounds[side] !== fitting[side])) window.setBounds(fitting)
  window.setAlwaysOnTop(true, 'screen-saver')
  window.show()
  window.focus()
  sendDisplay(window)
  tellVisibility(true)
}

function sendDisplay(window: BrowserWindow | undefined) {
  sendTo(window, 'aiSimultaneousInterpretation.onEvent', { type: 'floatingDisplay', ...display })
}

/**
 * A failed write is only logged: the window works on, and the place is written again after its
 * next move.
 */
function keepBounds({ x, y, width, height }: Rectangle) {
  file
    .write({ x, y, width, height })
    .catch(error => console.error('[AiSimul] The place of the floating window is not kept:', error))
}
