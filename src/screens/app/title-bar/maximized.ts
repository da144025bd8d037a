import { createSharedComposable } from '@vueuse/core'
import { onScopeDispose, readonly, ref } from 'vue'
import { desktopBridge } from '../../foundation/bridge'

/** Whether the main window is maximised, by whatever means. */
export const useMaximized = createSharedComposable(() => {
  const isMaximized = ref(false)
  const take = (value: boolean) => {
    isMaximized.value = value
  }
  if (desktopBridge) {
    onScopeDispose(desktopBridge.window.onMaximizedChange(take))
    void desktopBridge.window.isMaximized().then(take)
  }
  return readonly(isMaximized)
})
