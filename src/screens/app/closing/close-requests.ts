import { refDebounced } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { desktopBridge } from '../../foundation/bridge'
import { stopLiveTasks, useFeatures } from '../features'

/** A quick end needs no words. */
const QUICK = 300

/** Answers the shell when it asks whether the window may close or the application may quit. */
export const useCloseRequests = defineStore('close-requests', () => {
  const state = ref<'idle' | 'confirming' | 'stopping'>('idle')
  const isBusy = computed(() => state.value !== 'idle')
  const isLong = refDebounced(isBusy, QUICK)
  const isShown = computed(() => state.value === 'confirming' || (isBusy.value && isLong.value))

  async function answer() {
    const features = useFeatures()
    await features.load()
    if (state.value !== 'idle') return
    const tasks = features.liveTasks()
    if (!tasks.some(task => task.state() === 'active')) return handleActiveTaskCloseConfirm()
    state.value = 'confirming'
    // A minimised window can be closed from the task bar, where nobody would see the question.
    desktopBridge?.app.focusMainWindow()
  }

  async function handleActiveTaskCloseConfirm() {
    state.value = 'stopping'
    desktopBridge?.activeTask.confirmClose()
    await stopLiveTasks('appExit')
    state.value = 'idle'
    desktopBridge?.activeTask.allowClose()
  }

  function handleActiveTaskCloseCancel() {
    state.value = 'idle'
    desktopBridge?.activeTask.cancelClose()
  }

  const listen = () => desktopBridge?.activeTask.onCloseRequest(() => void answer())

  return { state, isShown, listen, handleActiveTaskCloseConfirm, handleActiveTaskCloseCancel }
})
