import { _electron } from 'playwright-core'
import type { Process, StartOptions } from './host'

async function outOfReach(): Promise<never> {
  throw new Error("Only the host layer can do this: in Electron it is the system's own")
}

/** Runs the application in Electron itself. */
export async function startInElectron(options: StartOptions): Promise<Process> {
  const { main, args, env, trustedKey, userData } = options
  const trust = trustedKey ? [`--ignore-certificate-errors-spki-list=${trustedKey}`] : []
  const application = await _electron.launch({
    args: [main, ...trust, ...args],
    env: { ...(process.env as Record<string, string>), ...env, APP_USER_DATA: userData },
  })
  const child = application.process()
  let output = ''
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', text => {
      output += text
    })
  }
  // Nothing may really open on the machine that runs the tests, and nobody is there to answer.
  await application.evaluate(async ({ app, session, shell }) => {
    await app.whenReady()
    session.defaultSession.on('will-download', (_, item) =>
      item.setSavePath(`${app.getPath('downloads')}/${item.getFilename()}`),
    )
    const opened = { links: [] as string[], paths: [] as string[] }
    Object.assign(globalThis, { opened })
    shell.openExternal = async url => void opened.links.push(url)
    shell.openPath = async path => {
      opened.paths.push(path)
      return ''
    }
  })

  return {
    shell: {
      quit: () => application.evaluate(({ app }) => app.quit()),
      end: () => application.evaluate(({ app }) => app.exit()),
      kill: async () => void child.kill('SIGKILL'),
      activate: () => application.evaluate(({ app }) => void app.emit('activate', {}, true)),
      opened: () =>
        application.evaluate(
          () => (globalThis as unknown as { opened: { links: string[]; paths: string[] } }).opened,
        ),
      windows: () =>
        application.evaluate(({ BrowserWindow }) =>
          BrowserWindow.getAllWindows().map(window => ({
            url: window.webContents.getURL(),
            bounds: window.getBounds(),
            visible: window.isVisible() && !window.isMinimized(),
            minimized: window.isMinimized(),
            maximized: window.isMaximized(),
            fullScreen: window.isFullScreen(),
            focused: window.isFocused(),
          })),
        ),
      close: page =>
        application.evaluate(({ BrowserWindow }, text) => {
          const windows = BrowserWindow.getAllWindows()
          windows.find(window => window.webContents.getURL().includes(text))?.close()
        }, page),
      crash: page =>
        application.evaluate(({ webContents }, text) => {
          const all = webContents.getAllWebContents()
          const contents = all.find(contents => contents.getURL().includes(text))
          contents?.forcefullyCrashRenderer()
          return new Promise<void>(resolve => {
            contents?.once('render-process-gone', () => resolve())
          })
        }, page),
      answer: answer =>
        application.evaluate(({ dialog }, answer) => {
          const paths = Array.isArray(answer) ? answer : []
          const canceled = paths.length === 0
          dialog.showSaveDialog = async () => ({ canceled, filePath: paths[0] ?? '' })
          dialog.showOpenDialog = async () => ({ canceled, filePaths: paths })
          dialog.showMessageBox = async () => ({ response: Number(answer), checkboxChecked: false })
        }, answer),
      endSession: () =>
        application.evaluate(({ BrowserWindow }) => {
          for (const window of BrowserWindow.getAllWindows()) window.emit('session-end', {})
        }),
      power: event =>
        application.evaluate(({ powerMonitor }, event) => void powerMonitor.emit(event), event),
      press: outOfReach,
      trays: outOfReach,
      chooseInTray: outOfReach,
      dark: outOfReach,
      screenAccess: outOfReach,
      isDockHidden: outOfReach,
      displays: outOfReach,
    },
    pages: () => application.windows(),
    output: () => output,
    exited: new Promise(resolve => child.once('exit', resolve)),
    kill: () => child.kill('SIGKILL'),
  }
}
