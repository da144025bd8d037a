import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'
import { firstItem } from './arrow-keys'

/** A window that is a menu: Escape closes it, and the first arrow key goes to its first item. */
export function useMenuWindow(menu: Readonly<Ref<HTMLElement | null>>, close: () => void) {
  useEventListener('keydown', ({ key, target }) => {
    if (key === 'Escape') close()
    if (key.startsWith('Arrow') && target === document.body && menu.value) {
      firstItem(menu.value)?.focus()
    }
  })
}
