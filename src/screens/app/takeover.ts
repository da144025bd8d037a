/** One live task holds the computer's sound or the earphones at a time: the next takes its place. */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { desktopBridge } from '../foundation/bridge'
import { useCloseRequests } from './closing/close-requests'
import { stopTasks, useFeatures } from './features'

export const REALTIME_TASK_IDS = {
  TA_ZU: 'ta-zu',
  SIMULTANEOUS_INTERPRETATION: 'simultaneous-interpretation',
  AI_SIMULTANEOUS_INTERPRETATION: 'ai-simultaneous-interpretation',
} as const

/**
 * "free": no other task was live. "ended": the user has agreed, and the others have ended, or failed
 * to. "declined": nothing is to start, or the click before this one is still making room.
 */
export type Takeover = 'free' | 'ended' | 'declined'

/** The question whether another task may end. */
export const useTakeoverDialog = defineStore('takeover-dialog', () => {
  const visible = ref(false)
  /** The task for which others are ending. */
  const successor = ref<string>()
  let tell: (isAgreed: boolean) => void = () => {}

  function answer(isAgreed: boolean) {
    visible.value = false
    tell(isAgreed)
  }

  function ask() {
    // Whoever was asked before gives way.
    tell(false)
    // A start from the floating ball may ask under a minimised window.
    desktopBridge?.app.focusMainWindow()
    visible.value = true
    return new Promise<boolean>(resolve => {
      tell = resolve
    })
  }

  return { visible, successor, ask, answer }
})

/** For the start buttons of the live tasks: makes room for the given one, if the user agrees. */
export function useRealtimeTaskExclusivity(taskId: string) {
  const features = useFeatures()
  const dialog = useTakeoverDialog()
  const others = () => features.liveTasks().filter(({ id }) => id !== taskId)

  async function takeOver(): Promise<Takeover> {
    if (dialog.successor === taskId) return 'declined'
    await features.load()
    const isFree = others().length === 0
    if (!isFree && !(await dialog.ask())) return 'declined'
    if (useCloseRequests().state === 'stopping') return 'declined'
    const turn = features.starts.begin()
    if (isFree) return 'free'
    dialog.successor = taskId
    const results = await stopTasks(others(), 'user')
    if (dialog.successor === taskId) dialog.successor = undefined
    for (const result of results) {
      if (result.status === 'rejected') console.error('停止其他实时任务失败:', result.reason)
    }
    return turn.isLatest ? 'ended' : 'declined'
  }

  return { takeOver, isTakingOver: computed(() => dialog.successor === taskId) }
}
