/** Starts the application as a user would, with a local service and a data folder of its own. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { chooseHost } from '../scripts/set-up.mjs'
import { type Service, type ServiceOptions, startService } from '../service/server'
import { headsetOf } from './headset'
import { startInChromium } from './hosts/chromium'
import { startInElectron } from './hosts/electron'
import type { Process } from './hosts/host'

const ROOT = join(import.meta.dirname, '..')

/** How long a window may take to appear. */
const WINDOW_LIMIT = 20_000

export interface LaunchOptions {
  /** The system that the application believes to run on. */
  system?: 'win32' | 'darwin'
  /** A data folder to go on with; without one the application starts for the first time. */
  userData?: string
  /** Options for a service of its own, one that runs already, or none at all. */
  service?: ServiceOptions | Service | false
  /** The ball that first appears on Windows; most tests do without its two windows. */
  floatingBall?: boolean
  /** Earbuds in reach from the start, which connect once a user is signed in; most tests do without. */
  headset?: boolean
  env?: Record<string, string>
  args?: string[]
  /** Another main script than the application's. */
  main?: string
}

export async function launch(options: LaunchOptions = {}) {
  const { system = 'win32', env = {}, args = [] } = options
  const inElectron = chooseHost() === 'electron'
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'app-test-'))
  if (!options.userData && !options.floatingBall) {
    writeFileSync(join(userData, 'floating-ball-config.json'), '{ "enabled": false }')
  }
  const downloads = join(userData, 'Downloads')
  const standIns = join(userData, 'stand-ins')
  if (!options.userData && !options.headset) headsetOf({ standIns }).set({ isInReach: false })
  const service = await prepareService(options.service)
  // It finds the system's own language, whatever the variables say.
  if (!options.userData && inElectron) {
    writeFileSync(join(userData, 'language-config.json'), '{ "language": "en-us" }')
  }
  const start = inElectron ? startInElectron : startInChromium
  const main = options.main ?? (inElectron ? ROOT : join(ROOT, 'dist/shell/main.cjs'))
  let running: Process

  async function begin() {
    running = await start({
      main,
      args,
      userData,
      trustedKey: service?.certificate.spki,
      env: {
        APP_SYSTEM: system,
        APP_DOWNLOADS: downloads,
        APP_STAND_INS: standIns,
        LANG: 'C.UTF-8',
        ...(service && {
          APP_SERVICE: new URL(service.origin).host,
          NODE_EXTRA_CA_CERTS: service.certificate.path,
        }),
        ...env,
      },
    })
  }

  async function end() {
    const patience = setTimeout(() => running.kill(), 10_000)
    await running.shell.end().catch(() => {})
    await running.exited
    clearTimeout(patience)
  }

  await begin()

  return {
    userData,
    /** Where pages save their files. */
    downloads,
    /** Where the native modules' stand-ins take their settings and leave their notes. */
    standIns,
    /** The control interface of the local service. */
    get service() {
      if (!service) throw new Error('The application was started without the local service')
      return service.control
    },
    /** The application from outside: quit, dock, opened links, states of the windows. */
    get shell() {
      return running.shell
    },
    /** What the shell has logged so far. */
    get output() {
      return running.output()
    },
    /** The exit code, once the process has ended by itself. */
    get exited() {
      return running.exited
    },
    windows: () => running.pages(),
    /** The window that shows `<name>.html`, as soon as it is there and loaded. */
    async window(name: string): Promise<Page> {
      const end = Date.now() + WINDOW_LIMIT
      while (Date.now() < end) {
        const page = running.pages().find(page => new URL(page.url()).pathname === `/${name}.html`)
        if (page) {
          await page.waitForLoadState()
          return page
        }
        await new Promise(resolve => setTimeout(resolve, 20))
      }
      const urls = running.pages().map(page => page.url())
      throw new Error(`No window shows ${name}.html, only ${urls}\n${running.output()}`)
    },
    /** Ends the process and starts it again with the same data and service. */
    async restart() {
      await end()
      await begin()
    },
    async close() {
      await end()
      const output = running.output()
      if (service && service !== options.service) await service.close()
      if (!options.userData) rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
      // Electron shows it to the user in a window of its own.
      const mistake = /A JavaScript error occurred in the main process[\s\S]{0,1000}/.exec(output)
      if (mistake) throw new Error(mistake[0])
    },
  }
}

export type App = Awaited<ReturnType<typeof launch>>

async function prepareService(service: LaunchOptions['service'] = {}) {
  if (service === false) return undefined
  if ('control' in service) return service
  return startService({ port: 0, ...service })
}
