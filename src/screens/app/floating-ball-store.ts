import { defineStore } from 'pinia'
import { ref } from 'vue'
import { desktopBridge } from '../foundation/bridge'

/** The switch of the ball on the desktop, which exists on Windows only. The shell has the last word. */
export const useFloatingBallStore = defineStore('floating-ball', () => {
  const shell = desktopBridge?.platform === 'win32' ? desktopBridge.floatingBall : undefined
  const enabled = ref(true)

  const take = (value: boolean) => {
    enabled.value = value
  }
  shell?.onEnabledChanged(take)
  shell
    ?.getEnabled()
    .then(take, error => console.warn('[floating-ball-store] getEnabled failed:', error))

  const toggle = () => shell?.setEnabled(!enabled.value)

  return { isWindows: shell !== undefined, enabled, toggle }
})
