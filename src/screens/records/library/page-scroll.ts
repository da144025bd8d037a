import { useEventListener } from '@vueuse/core'
import { onMounted, shallowRef } from 'vue'

/** The main window's area that scrolls the page; the document where there is none. */
export function usePageScroll(onScroll: (container: HTMLElement) => void) {
  const container = shallowRef<HTMLElement>()
  onMounted(() => {
    container.value =
      document.querySelector<HTMLElement>('.px-page-container') ?? document.documentElement
  })
  useEventListener(container, 'scroll', () => container.value && onScroll(container.value), {
    passive: true,
  })
  return container
}
