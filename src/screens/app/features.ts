import { defineStore } from 'pinia'
import { type Component, computed, effectScope, markRaw, shallowReactive } from 'vue'
import { useLatestOnly } from '../foundation/latest-only'

/**
 * Why a live task ends. "user": another one starts in its place. "fatalError": the login has gone
 * without anybody signing out, as an expired session does.
 */
export type TaskEnd = 'appExit' | 'logout' | 'user' | 'fatalError'

/** Work that goes on while the user looks elsewhere, such as an interpretation. */
export interface LiveTask {
  id: string
  /** "stopping": it ends by itself, there is nothing left to ask the user. */
  state: () => 'idle' | 'active' | 'stopping'
  /** Settles when the task has done what the reason asks of it; rejects with what went wrong. */
  stop: (reason: TaskEnd) => Promise<unknown>
}

/** The connected earphones, as the side bar shows them. */
export interface HeadsetStatus {
  /** Both earbuds are connected. */
  isReady: boolean
  leftBattery?: number
  rightBattery?: number
}

/**
 * What a feature adds to the main window beside its page. The `feature.ts` of its folder exports one
 * as default; it is loaded after the window's first frame.
 */
export interface Feature {
  /**
   * Runs once, in a scope that lives as long as the page: watchers and subscriptions belong here.
   * Settles when the feature knows whether its task is live, which may have outlived a former page.
   */
  setup?: () => void | Promise<void>
  task?: LiveTask
  /** Stores what the user has typed or said last, before the application closes or the account changes. */
  save?: (reason: TaskEnd) => Promise<unknown>
  /** Dialogs that can open over every page. */
  dialogs?: Component
  /** Makes the interpretation page start as soon as it is shown. */
  requestAutoStart?: () => void
  headset?: () => HeadsetStatus | undefined
}

/**
 * Longest wait for a feature that does not answer: it must not keep the application open. A session with
 * the earbuds may need ten seconds for its end.
 */
const STOP_LIMIT = 12_000

const modules = import.meta.glob<Feature>('../*/feature.ts', { import: 'default' })

export const useFeatures = defineStore('features', () => {
  const features = shallowReactive<Feature[]>([])
  let loading: Promise<void> | undefined
  /** What is to start as soon as other tasks have ended. */
  const starts = useLatestOnly()

  const scope = effectScope()

  async function register(feature: Feature) {
    features.push(markRaw(feature))
    try {
      await within(async () => scope.run(() => feature.setup?.()))
    } catch (error) {
      console.error('A feature did not start:', error)
    }
  }

  async function loadAll() {
    const results = await Promise.allSettled(Object.values(modules).map(async module => module()))
    const setups: Promise<void>[] = []
    for (const result of results) {
      if (result.status === 'fulfilled') setups.push(register(result.value))
      else console.error('A feature did not load:', result.reason)
    }
    await Promise.all(setups)
  }

  /** Before it has settled, nobody can say that no task is live. */
  function load() {
    loading ??= loadAll()
    return loading
  }

  /** The tasks that are not idle. */
  const liveTasks = () =>
    features.flatMap(({ task }) => (task && task.state() !== 'idle' ? [task] : []))

  const headset = computed(() => features.find(feature => feature.headset)?.headset?.())

  const requestAutoStart = () => {
    for (const feature of features) feature.requestAutoStart?.()
  }

  return { features, register, load, liveTasks, starts, headset, requestAutoStart }
})

/** What a sign-out waits for: a window that closed sooner would leave its user signed in. */
let signOut: Promise<void> | undefined

/**
 * Ends every live task, all at once, before the application closes or the account changes. Never
 * rejects: a task that fails or hangs is logged and left behind.
 */
export async function stopLiveTasks(reason: TaskEnd) {
  const ended = endLiveTasks(reason)
  if (reason === 'logout') signOut = ended
  if (reason === 'appExit') await signOut
  await ended
}

async function endLiveTasks(reason: TaskEnd) {
  const { features, liveTasks, load, starts } = useFeatures()
  starts.cancel()
  // The work of a login that has gone already ends now: later it could be another user's.
  if (reason !== 'fatalError') await load()
  const saves = features.flatMap(({ save }) => (save && reason !== 'fatalError' ? [save] : []))
  const results = await Promise.all([
    stopTasks(liveTasks(), reason),
    Promise.allSettled(saves.map(save => within(() => save(reason)))),
  ])
  for (const result of results.flat()) {
    if (result.status === 'rejected') console.error('停止实时任务失败:', result.reason)
  }
}

/** All at once; none can hold the others up. */
export const stopTasks = (tasks: LiveTask[], reason: TaskEnd) =>
  Promise.allSettled(tasks.map(task => within(() => task.stop(reason))))

async function within(action: () => Promise<unknown>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`Not done after ${STOP_LIMIT} ms`)), STOP_LIMIT)
  })
  try {
    await Promise.race([action(), timeout])
  } finally {
    clearTimeout(timer)
  }
}
