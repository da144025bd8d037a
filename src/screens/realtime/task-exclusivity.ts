import { stopTasks, useFeatures } from '../app/features'

/** The tasks that hold the computer's sound or the headset for as long as they run. */
export const REALTIME_TASK_IDS = {
  TA_ZU: 'ta-zu',
  SIMULTANEOUS_INTERPRETATION: 'simultaneous-interpretation',
  AI_SIMULTANEOUS_INTERPRETATION: 'ai-simultaneous-interpretation',
} as const

/**
 * Only one realtime task runs at a time. Each registers itself as the live task of its feature; its
 * page asks here before it starts, and shows `RealtimeTaskConfirmDialog` when another one is active.
 */
export function useRealtimeTaskExclusivity() {
  const features = useFeatures()
  const others = (targetTaskId: string) =>
    features.liveTasks().filter(({ id }) => id !== targetTaskId)

  const hasOtherActiveTask = (targetTaskId: string) => others(targetTaskId).length > 0

  /** Settles when every stop has; then fails with the first failure there was. */
  async function stopOtherActiveTasks(targetTaskId: string) {
    const results = await stopTasks(others(targetTaskId), 'user')
    const failure = results.find(result => result.status === 'rejected')
    if (failure) throw failure.reason
  }

  return { hasOtherActiveTask, stopOtherActiveTasks }
}
