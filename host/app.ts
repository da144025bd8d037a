/*
 * Carries the application from start to end in the manner of Electron's app module. The windows
 * report over windowEvents, and quit asks in stages: before-quit, then the windows, then
 * will-quit, with #end last. One shared flag, #quitting, remembers between these stages that a
 * quit is under way, and an objection clears it. #end closes the browser before it lets go of the
 * lock, since the next instance needs both free. Paths are worked out at the first request and
 * then kept.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { App } from 'electron'
import { appInfo } from './app-info'
import { HostEvent } from './event'
import { emitterOf, offered } from './not-offered'
import { runningBrowser } from './runtime'
import { InstanceLock } from './single-instance'
import { windowEvents, windows } from './window-list'

type PathName = Parameters<App['getPath']>[0]

function configFolder() {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support')
  return process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config')
}

/**
 * Empty variables are passed over, and the encoding is cut off: de_DE.UTF-8 becomes de-DE. C and
 * POSIX name no language, so they fail the test and give en-US.
 */
function readLocale(category: 'LC_TIME' | 'LC_MESSAGES') {
  const setting = process.env.LC_ALL || process.env[category] || process.env.LANG || ''
  const locale = setting.split('.')[0]!.replace('_', '-')
  return /^[a-z]{2,3}(-|$)/i.test(locale) ? locale : 'en-US'
}

class HostApp extends emitterOf('app') {
  readonly #paths = new Map<string, string>()
  readonly #switches: string[] = []
  readonly #lock = new InstanceLock()
  #quitting = false
  #ended = false
  #comesBack = false
  #ready = false
  #whenReady: Promise<void>
  name = appInfo.name
  readonly isPackaged = false

  readonly commandLine = offered('app.commandLine', {
    appendSwitch: (name: string, value?: string) => {
      this.#switches.push(value === undefined ? `--${name}` : `--${name}=${value}`)
    },
  })

  readonly dock = offered('app.dock', { show: async () => {} })

  constructor() {
    super()
    // Listens from the start, so that whenReady also resolves for those who ask after the event.
    this.#whenReady = new Promise(resolve => this.once('ready', resolve))
    windowEvents.on('created', window => {
      this.emit('web-contents-created', new HostEvent(), window.webContents)
    })
    // One window that stays ends the whole quit; otherwise closing the last window later would go
    // straight to will-quit.
    windowEvents.on('closeCancelled', () => {
      this.#quitting = false
    })
    windowEvents.on('quitChosen', () => this.quit())
    windowEvents.on('allClosed', () => {
      if (this.#quitting) this.#finish()
      else if (this.listenerCount('window-all-closed')) this.emit('window-all-closed')
      else this.quit()
    })
  }

  get hasEnded() {
    return this.#ended
  }

  get switches(): readonly string[] {
    return this.#switches
  }

  becomeReady() {
    if (this.#ended) return
    // Set before the event, so that its listeners already find isReady true.
    this.#ready = true
    this.emit('ready', new HostEvent(), {})
  }

  isReady() {
    return this.#ready
  }

  whenReady() {
    return this.#whenReady
  }

  /** Listeners, then windows, then the end; whoever objects keeps the application running. */
  quit() {
    if (this.#quitting || this.#ended) return
    const event = new HostEvent()
    this.emit('before-quit', event)
    this.#quitting = !event.defaultPrevented
    // A listener of before-quit may have called exit, which sets #ended at once.
    if (!this.#quitting || this.#ended) return
    if (windows.size === 0) {
      this.#finish()
      return
    }
    // Works on a copy, because windows leave the set as they end. A listener may also have
    // destroyed a later one, and close would throw on it.
    for (const window of [...windows]) if (!window.isDestroyed()) window.close()
  }

  #finish() {
    const event = new HostEvent()
    this.emit('will-quit', event)
    if (event.defaultPrevented) this.#quitting = false
    else void this.#end(0)
  }

  exit(code = 0) {
    for (const window of [...windows]) window.destroy()
    void this.#end(code)
  }

  /** Begins anew once it has ended. */
  relaunch() {
    this.#comesBack = true
  }

  async #end(code: number) {
    if (this.#ended) return
    // Set before the first await, so that a second call returns while the browser is still
    // closing.
    this.#ended = true
    this.emit('quit', new HostEvent(), code)
    // The next instance uses the same profile.
    await runningBrowser()?.close()
    await this.#lock.release()
    if (this.#comesBack) {
      // Repeats the command line: node's own options first, then the script and its arguments.
      const args = [...process.execArgv, ...process.argv.slice(1)]
      spawn(process.execPath, args, { detached: true, stdio: 'inherit' }).unref()
    }
    process.exit(code)
  }

  requestSingleInstanceLock() {
    try {
      return this.#lock.acquire(this.getPath('userData'), (argv, folder) => {
        this.emit('second-instance', new HostEvent(), argv, folder, {})
      })
    } catch (error) {
      console.error(`The data folder can't be written: ${(error as Error).message}`)
      process.exit(1)
    }
  }

  getVersion() {
    return appInfo.version
  }

  getAppPath() {
    return appInfo.path
  }

  /**
   * The first answer is kept, so a change of name moves userData only until someone has asked for
   * it; the instance lock asks too.
   */
  getPath(name: PathName): string {
    const known = this.#paths.get(name) ?? this.#defaultPath(name)
    this.#paths.set(name, known)
    return known
  }

  setPath(name: string, path: string) {
    if (!existsSync(path)) throw new Error(`Failed to set path: ${path} does not exist`)
    this.#paths.set(name, path)
  }

  #defaultPath(name: PathName) {
    if (name === 'userData') return this.#userData()
    if (name === 'temp') return tmpdir()
    if (name === 'downloads') return join(homedir(), 'Downloads')
    throw new Error(`not offered by the host layer: app.getPath('${name}')`)
  }

  #userData() {
    const folder = join(configFolder(), this.name)
    mkdirSync(folder, { recursive: true })
    return folder
  }

  getLocale() {
    return this.getPreferredSystemLanguages()[0]!
  }

  /** The regional format, which is not always that of the language. */
  getSystemLocale() {
    return this.#ready ? readLocale('LC_TIME') : ''
  }

  getPreferredSystemLanguages() {
    return [readLocale('LC_MESSAGES')]
  }

  focus() {
    const window = [...windows].find(window => window.isVisible())
    window?.focus()
  }
}

export const app = new HostApp()
