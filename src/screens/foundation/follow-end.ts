import { useEventListener, useResizeObserver } from '@vueuse/core'
import { type Ref, ref } from 'vue'

interface Options {
  /** Pixels from the end within which the reader counts as being there. */
  threshold: number
}

type Element = Readonly<Ref<HTMLElement | null>>

/** Keeps the end of a growing text in sight, but leaves alone whoever reads earlier words. */
export function useFollowEnd(area: Element, content: Element, { threshold }: Options) {
  const isFollowing = ref(true)
  let lastTop = 0

  function noteScroll() {
    if (!area.value) return
    const { scrollTop, clientHeight, scrollHeight } = area.value
    if (scrollHeight - scrollTop - clientHeight <= threshold) isFollowing.value = true
    else if (scrollTop < lastTop) isFollowing.value = false
    lastTop = scrollTop
  }

  function scrollToEnd(behavior: ScrollBehavior = 'instant') {
    isFollowing.value = true
    area.value?.scrollTo({ top: area.value.scrollHeight, behavior })
  }

  useEventListener(area, 'scroll', noteScroll, { passive: true })
  // New words, another font and another window size all show here, before the frame is drawn.
  useResizeObserver([area, content], () => {
    if (isFollowing.value) scrollToEnd()
  })

  return { isFollowing, scrollToEnd }
}
