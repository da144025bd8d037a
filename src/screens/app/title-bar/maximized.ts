import { createSharedComposable } from '@vueuse/core'
import { onScopeDispose, readonly, ref } from 'vue'
import { desktopBridge } from '../../foundation/bridge'

/** Whether the main window is maximised, by whatever means. */
export const useMaximized = createSharedComposable(() => {
  const isMaximized = ref(false)
  if (desktopBridge) {
    const { window } = desktopBridge
    let isTold = false
    onScopeDispose(
      window.onMaximizedChange(value => {
        isTold = true
        isMaximized.value = value
      }),
    )
    window.isMaximized().then(
      value => {
        if (!isTold) isMaximized.value = value
      },
      error => console.warn('The window keeps its state to itself:', error),
    )
  }
  return readonly(isMaximized)
})
