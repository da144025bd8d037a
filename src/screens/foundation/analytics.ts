import { buildEnv } from '@/common/build-env'
import type { UserInfo } from '@/shell/bridge/contract'
import { desktopBridge } from './bridge'
import { isMac } from './locales'

export interface CollectorEvent {
  /** Module code, such as "B001" for the login dialog. */
  mid: string
  /** Event name, such as "click_login". */
  id: string
  /** Properties; `user_id` comes first. */
  udmap: Record<string, unknown>
}

type Call = [method: string, args: unknown[]]
type Method = (...args: unknown[]) => void

const methods = [
  'init',
  'onEvent',
  'onError',
  'bindUser',
  'unbindUser',
  'updateCustomConfig',
] as const

type Collector = Record<(typeof methods)[number], Method> & { _e?: Call[] }

const QUEUE_LIMIT = 1000

declare global {
  /** Stubs that keep the calls, until the analytics script has loaded and takes the object over. */
  var MorvCollector: Collector | undefined
}

function createStubs() {
  const collector = {} as Collector
  for (const method of methods) {
    collector[method] = (...args) => {
      collector._e ??= []
      const queue = collector._e
      queue.push([method, args])
      // The script may never come. Events can be lost, the set-up and the user's binding cannot.
      if (queue.length > QUEUE_LIMIT) queue.splice(oldestEvent(queue), 1)
    }
  }
  return collector
}

const oldestEvent = (queue: Call[]) =>
  Math.max(
    0,
    queue.findIndex(([method]) => method === 'onEvent'),
  )

globalThis.MorvCollector ??= createStubs()

function call(method: (typeof methods)[number], ...args: unknown[]) {
  try {
    globalThis.MorvCollector?.[method](...args)
  } catch (error) {
    console.warn('[collector]', method, error)
  }
}

interface CollectorSettings {
  appId: string
  appVersion: string
}

let settings: CollectorSettings | undefined

/** The collector begins when the window has settled. */
const START_DELAY = 1000

/** Once for each window that reports its use, before anything else of the collector. */
export async function configureDesktopCollector() {
  configureCollector({
    appId: isMac() ? buildEnv.COLLECTOR_APPID_MAC : buildEnv.COLLECTOR_APPID_WINDOWS,
    appVersion: await applicationVersion(),
  })
}

export function configureCollector(given: CollectorSettings) {
  settings = given
  loadScript()
}

async function applicationVersion() {
  try {
    return (await desktopBridge?.app.getVersion()) || buildEnv.APP_VERSION
  } catch (error) {
    console.warn('[collector] 获取应用版本失败，使用构建版本', error)
    return buildEnv.APP_VERSION
  }
}

/** The script runs beside the whole bridge: it comes over https, from the set server only. */
function loadScript() {
  const server = buildEnv.COLLECTOR_URL
  if (!server.startsWith('https://')) return
  const script = document.createElement('script')
  script.async = true
  script.src = `${server.replace(/\/+$/, '')}/entry.js?sdk_ver=1.4.0`
  if (buildEnv.COLLECTOR_INTEGRITY) {
    script.integrity = buildEnv.COLLECTOR_INTEGRITY
    script.crossOrigin = 'anonymous'
  }
  document.head.append(script)
}

export function startAnalyticsSoon() {
  setTimeout(async () => {
    initCollector()
    const machineId = await desktopBridge?.app.getMachineId().catch(() => null)
    console.log('设备唯一标识:', machineId)
    if (machineId) setCollectorDuid(machineId)
  }, START_DELAY)
}

export const initCollector = () => call('init', settings)

export const setCollectorDuid = (machineId: string) =>
  call('updateCustomConfig', { duid: machineId })

export const bindCollectorUser = (userid: string, user: UserInfo) =>
  call('bindUser', userid, { ...user })

export const unbindCollectorUser = () => call('unbindUser')

/** Fire and forget: analytics never fail towards the caller. */
export const onCollectEvent = (event: CollectorEvent) => call('onEvent', event)
