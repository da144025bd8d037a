/**
 * Neither closing the main window nor quitting ends a live task silently: the main window's page is
 * asked first. It stops the tasks, or asks the user, and then allows the close or cancels it.
 */
import { app, type BrowserWindow, type Event } from 'electron'
import type { ActiveTaskCloseIntent } from './bridge/contract'
import { serve } from './bridge/serve'
import { reloadCrashedPage } from './crashed-page'
import { isMac } from './system'
import { bringForward, mainWindow, sendTo } from './windows'

/** How long a page that is still starting may take before a close goes ahead without it. */
const PAGE_START_LIMIT = 5000
/** How long a page may take to give any sign of life; its user may take as long as they like. */
const LIFE_SIGN_LIMIT = 10_000
const BEAT = 500

type PageState = 'starting' | 'listening' | 'crashed'

let isQuitAllowed = false
/** What waits for the page's answer. */
let activeTaskCloseIntent: ActiveTaskCloseIntent | undefined
/** The page is ending the tasks, and will allow the close. */
let isEnding = false
let page: PageState = 'starting'
let patience: NodeJS.Timeout | undefined

/** Once open, every close and quit goes through; nothing shuts it again. */
export const isAppQuitAllowed = () => isQuitAllowed

export function allowAppQuit() {
  isQuitAllowed = true
}

/** The main window's page is being asked whether it may close, and may be asking the user. */
export const isCloseAsked = () => activeTaskCloseIntent !== undefined

/** The user is being asked whether the application may quit. */
export const isAppQuitPending = () => activeTaskCloseIntent === 'app' && !isQuitAllowed

/** Nothing keeps the application from quitting any more. */
export const isQuitting = () =>
  isQuitAllowed || (isEnding && (activeTaskCloseIntent === 'app' || !isMac))

/** A window that is gone, or whose page has crashed, shows nothing and can't answer. */
export const hasLivePage = () => mainWindow() !== undefined && page !== 'crashed'

/** Quits once the main window's page agrees; whoever hears of attempts to quit hears of this one. */
export const requestAppQuit = () => app.quit()

/** The before-quit listener that holds a quit back until it is allowed. */
export function guardQuit(event: Event) {
  if (isQuitAllowed) return
  if (!hasLivePage()) return allowAppQuit()
  event.preventDefault()
  request('app')
}

export function serveCloseProtocol() {
  serve('activeTask', {
    confirmClose() {
      isEnding = true
    },
    allowClose: allow,
    cancelClose: cancel,
    onCloseRequest(isListening) {
      page = isListening ? 'listening' : 'starting'
      if (isListening && activeTaskCloseIntent) ask(activeTaskCloseIntent)
    },
  })
}

/** Judges every attempt to close the main window. `onClose` runs when it really closes. */
export function guardMainWindow(window: BrowserWindow, onClose: () => void) {
  page = 'starting'
  window.webContents.on('did-navigate', () => {
    page = 'starting'
    isEnding = false
    waitForPage()
  })
  window.webContents.on('render-process-gone', () => {
    page = 'crashed'
    if (activeTaskCloseIntent) allow()
    else reloadCrashedPage(window.webContents)
  })
  window.on('close', event => {
    if (page === 'crashed' && !isMac) allowAppQuit()
    if (isQuitAllowed) return onClose()
    event.preventDefault()
    if (page === 'crashed') return hide(window)
    if (activeTaskCloseIntent) checkAgain()
    else request('window')
  })
  window.on('closed', cancel)
  window.on('focus', reviveMainPage)
}

/** A page that has crashed twice comes back when its user turns to the application once more. */
export function reviveMainPage() {
  if (page === 'crashed') mainWindow()?.webContents.reload()
}

function request(intent: ActiveTaskCloseIntent) {
  if (activeTaskCloseIntent === 'app') return checkAgain()
  activeTaskCloseIntent = intent
  if (intent === 'app') bringForward(mainWindow())
  ask(intent)
}

function ask(intent: ActiveTaskCloseIntent) {
  if (page === 'listening') sendTo(mainWindow(), 'activeTask.onCloseRequest', intent)
  waitForPage()
}

/** A page that starts is asked as soon as it listens; one that never does must not hold the window. */
function waitForPage() {
  clearTimeout(patience)
  if (!activeTaskCloseIntent) return
  if (page === 'listening') return waitForLife()
  patience = setTimeout(allow, PAGE_START_LIMIT)
}

/** A page that hangs can't be asked, nor can its window close while its process goes on. */
function waitForLife() {
  const contents = mainWindow()?.webContents
  if (!contents) return
  let silence = 0
  let lastBeat = performance.now()
  const beats = setInterval(() => {
    const now = performance.now()
    // On a computer that is overloaded, or has slept, a live page is as late as these beats are.
    if (now - lastBeat < BEAT * 1.2) silence += BEAT
    lastBeat = now
    if (silence < LIFE_SIGN_LIMIT) return
    clearInterval(beats)
    console.error('[main] The page hangs and is ended')
    contents.forcefullyCrashRenderer()
  }, BEAT)
  patience = beats
  const stopWaiting = () => {
    clearInterval(beats)
    if (patience === beats) patience = undefined
  }
  // The frame answers also while something on its page is still loading.
  contents.mainFrame.executeJavaScript('0').then(stopWaiting, stopWaiting)
}

/** The page has been asked already, but may have stopped answering since. */
function checkAgain() {
  if (page === 'listening' && !patience) waitForLife()
}

function cancel() {
  clearTimeout(patience)
  patience = undefined
  activeTaskCloseIntent = undefined
  isEnding = false
}

function allow() {
  const intent = activeTaskCloseIntent
  cancel()
  if (!intent) return
  const window = mainWindow()
  if (intent === 'window' && isMac) return window && hide(window)
  allowAppQuit()
  if (intent === 'app') app.quit()
  else window?.close()
}

/** On macOS a closed main window only hides; the application goes on. */
function hide(window: BrowserWindow) {
  cancel()
  // The window comes back with a fresh page instead of a dead one.
  if (page === 'crashed') window.webContents.reload()
  if (!window.isFullScreen()) return window.hide()
  window.once('leave-full-screen', () => window.hide())
  window.setFullScreen(false)
}
