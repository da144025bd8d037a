/** Start and end of the application. */
import './launch'
import { app, BrowserWindow } from 'electron'
import { serveApplication } from './application'
import { allowAppQuit, guardQuit, isAppQuitAllowed, serveCloseProtocol } from './close-protocol'
import { saveDownloads } from './downloads'
import { quitAttempts, registrations, releases, type Step, starts } from './features'
import { finishJsonFiles } from './json-file'
import { serveLanguage } from './language'
import { createMainWindow, serveWindowControls } from './main-window'
import { setMenu } from './menu'
import { guardNavigation } from './navigation'
import { registerPageScheme, servePages } from './pages'
import { limitPermissions } from './permissions'
import { serveQuickAccess } from './quick-access'
import { serveSubtitleRelay } from './subtitle-relay'
import { isMac, isWindows } from './system'
import { bringForward, mainWindow, setMainWindow } from './windows'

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
    const window = mainWindow()
    if (window?.isMinimized()) window.restore()
    window?.focus()
  })
  app.whenReady().then(onReady)
  app.on('window-all-closed', () => {
    if (!isMac) app.quit()
  })
  app.on('before-quit', cleanUp)
  app.on('will-quit', finishJsonFiles)
}

function onReady() {
  setMenu()
  limitPermissions()
  servePages()
  saveDownloads()
  serveApplication()
  serveWindowControls()
  serveCloseProtocol()
  serveLanguage()
  serveSubtitleRelay()
  for (const step of registrations) attempt(step)
  serveQuickAccess()

  openMainWindow()
  for (const step of starts) attempt(step)
  app.on('activate', onActivate)
}

function openMainWindow() {
  const window = createMainWindow()
  // Windows shuts down without asking any application to quit.
  window.on('session-end', () => {
    allowAppQuit()
    cleanUp()
    finishJsonFiles()
  })
  window.on('closed', () => {
    setMainWindow(undefined)
    if (!isMac) app.quit()
  })
}

/** A click on the application's icon in the macOS dock. */
function onActivate() {
  if (BrowserWindow.getAllWindows().length === 0) openMainWindow()
  else bringForward(mainWindow())
}

function cleanUp() {
  if (!isAppQuitAllowed()) return
  for (const step of releases) attempt(step)
  setMainWindow(undefined)
}

/** A step that fails, at once or later, is logged and leaves the others alone. */
async function attempt({ run, failure }: Step) {
  try {
    await run()
  } catch (error) {
    console.error(`[main] ${failure}`, error)
  }
}
