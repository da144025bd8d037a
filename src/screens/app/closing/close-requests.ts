import { defineStore } from 'pinia'
import { ref } from 'vue'
import { desktopBridge } from '../../foundation/bridge'
import { stopLiveTasks, useFeatures } from '../features'

/** Answers the shell when it asks whether the window may close or the application may quit. */
export const useCloseRequests = defineStore('close-requests', () => {
  const state = ref<'idle' | 'confirming' | 'stopping'>('idle')

  async function answer() {
    if (state.value !== 'idle') return
    const features = useFeatures()
    await features.load()
    const tasks = features.liveTasks()
    if (!tasks.some(task => task.state() === 'active')) return stopAndAllow()
    state.value = 'confirming'
    // A minimised window can be closed from the task bar, where nobody would see the question.
    desktopBridge?.app.focusMainWindow()
  }

  async function stopAndAllow() {
    state.value = 'stopping'
    await stopLiveTasks('appExit')
    state.value = 'idle'
    desktopBridge?.activeTask.allowClose()
  }

  function cancel() {
    state.value = 'idle'
    desktopBridge?.activeTask.cancelClose()
  }

  const listen = () => desktopBridge?.activeTask.onCloseRequest(() => void answer())

  return { state, listen, confirm: stopAndAllow, cancel }
})
