/** Start and end of the application. */
import './launch'
import { app, BrowserWindow, type Event } from 'electron'
import { serveApplication } from './application'
import {
  allowAppQuit,
  guardQuit,
  isAppQuitAllowed,
  isQuitting,
  reviveMainPage,
  serveCloseProtocol,
} from './close-protocol'
import { followDownloads } from './downloads'
import { quitAttempts, registrations, releases, type Step, starts } from './features'
import { serveLanguage } from './language'
import { createMainWindow, serveWindowControls } from './main-window'
import { setMenu } from './menu'
import { guardNavigation } from './navigation'
import { registerPageScheme, servePages } from './pages'
import { limitPermissions } from './permissions'
import { serveQuickAccess } from './quick-access'
import { isMac, isWindows } from './system'
import { waitAtMost } from './waiting'
import { bringForward, mainWindow, setMainWindow } from './windows'

// The terminal that it was started from may be closed first, and every line for it would fail then.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

for (const listener of quitAttempts) app.on('before-quit', listener)
app.on('before-quit', guardQuit)

registerPageScheme()
guardNavigation()
// Without it the login and the newest records reach the disk only after many seconds.
app.commandLine.appendSwitch('enable-aggressive-domstorage-flushing')
if (isWindows) app.commandLine.appendSwitch('enable-transparent-visuals')

if (app.requestSingleInstanceLock()) start()
else {
  console.log('[main] The application is running already')
  app.quit()
}

function start() {
  app.on('second-instance', () => {
    // The user has closed it and wants it back.
    if (isQuitting()) app.relaunch()
    reviveMainPage()
    const window = mainWindow()
    if (window?.isMinimized()) window.restore()
    window?.focus()
  })
  app.whenReady().then(onAppReady)
  app.on('window-all-closed', () => {
    if (!isMac) app.quit()
  })
  app.on('before-quit', cleanupBeforeQuit)
  app.on('will-quit', waitForReleases)
}

function onAppReady() {
  setMenu()
  limitPermissions()
  servePages()
  followDownloads()
  serveApplication()
  serveWindowControls()
  serveCloseProtocol()
  serveLanguage()
  for (const step of registrations) attempt(step)
  serveQuickAccess()

  spawnMainWindow()
  for (const step of starts) attempt(step)
  app.on('activate', onActivate)
}

function spawnMainWindow() {
  const window = createMainWindow()
  // Windows shuts down without asking any application to quit.
  window.on('session-end', () => {
    allowAppQuit()
    cleanupBeforeQuit()
  })
  window.on('closed', () => {
    if (!isMac) app.quit()
  })
}

/** A click on the application's icon in the macOS dock. */
function onActivate() {
  if (isAppQuitAllowed()) return app.relaunch()
  reviveMainPage()
  if (BrowserWindow.getAllWindows().length === 0) spawnMainWindow()
  else bringForward(mainWindow())
}

/** Longer than any feature needs for its last words. */
const RELEASE_LIMIT = 15_000
let releasing: Promise<unknown> = Promise.resolve()

function cleanupBeforeQuit() {
  if (!isAppQuitAllowed()) return
  releasing = Promise.all(releases.map(attempt))
  setMainWindow(undefined)
}

/** The end of the application must not cut off a record whose last words are still on their way. */
async function waitForReleases(event: Event) {
  event.preventDefault()
  await waitAtMost(RELEASE_LIMIT, releasing)
  app.exit()
}

/** A step that fails, at once or later, is logged and leaves the others alone. */
async function attempt({ run, failure }: Step) {
  try {
    await run()
  } catch (error) {
    console.error(`[main] ${failure}`, error)
  }
}
