/** One live task holds the computer's sound or the earphones at a time: the next takes its place. */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { desktopBridge } from '../foundation/bridge'
import { stopTasks, useFeatures } from './features'

export const REALTIME_TASK_IDS = {
  TA_ZU: 'ta-zu',
  SIMULTANEOUS_INTERPRETATION: 'simultaneous-interpretation',
  AI_SIMULTANEOUS_INTERPRETATION: 'ai-simultaneous-interpretation',
} as const

/**
 * "free": no other task was live. "ended": the user has agreed, and the others have ended. "failed":
 * the user has agreed, but one of them did not end.
 */
export type Takeover = 'free' | 'ended' | 'failed' | 'declined'

/** The question whether another task may end. */
export const useTakeoverDialog = defineStore('takeover-dialog', () => {
  const visible = ref(false)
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

  return { visible, ask, answer }
})

/** For the start buttons of the live tasks: makes room for the given one, if the user agrees. */
export function useTakeover(taskId: string) {
  const features = useFeatures()
  const dialog = useTakeoverDialog()
  const others = () => features.liveTasks().filter(({ id }) => id !== taskId)

  return async (): Promise<Takeover> => {
    await features.load()
    if (others().length === 0) return 'free'
    if (!(await dialog.ask())) return 'declined'
    const results = await stopTasks(others(), 'user')
    const failures = results.filter(result => result.status === 'rejected')
    for (const { reason } of failures) console.error('停止其他实时任务失败:', reason)
    return failures.length > 0 ? 'failed' : 'ended'
  }
}
