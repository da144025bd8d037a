import { useEventListener, useResizeObserver, useTimeoutFn } from '@vueuse/core'
import { type Ref, ref } from 'vue'
import { gentleScroll } from '../../foundation/gentle-scroll'

/** Pixels above the end that still count as the end. */
const SCROLL_THRESHOLD = 20
const AUTO_RETURN_DELAY = 3000

/**
 * Keeps the newest entry of a list in view, but not for a reader who has scrolled back: they are led
 * to the end again when they have been still for a while, if `returns` agrees.
 */
export function useFollowList(
  list: Readonly<Ref<HTMLElement | null>>,
  content: Readonly<Ref<HTMLElement | null>>,
  returns: () => boolean = () => true,
) {
  const isUserScrolled = ref(false)
  let lastTop = 0

  const returning = useTimeoutFn(
    () => {
      if (returns()) scrollToBottom(gentleScroll())
    },
    AUTO_RETURN_DELAY,
    { immediate: false },
  )

  function scrollToBottom(behavior: ScrollBehavior = 'instant') {
    returning.stop()
    isUserScrolled.value = false
    list.value?.scrollTo({ top: list.value.scrollHeight, behavior })
  }

  function isNearBottom() {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = list.value ?? {}
    return scrollHeight - scrollTop - clientHeight <= SCROLL_THRESHOLD
  }

  useEventListener(list, 'scroll', () => {
    const top = list.value?.scrollTop ?? 0
    const goesUp = top < lastTop
    lastTop = top
    if (isNearBottom()) {
      isUserScrolled.value = false
      returning.stop()
    } else if (goesUp || isUserScrolled.value) {
      isUserScrolled.value = true
      returning.start()
    }
  })

  // Whatever has grown, an entry or the text in one.
  useResizeObserver([list, content], () => {
    if (!isUserScrolled.value) scrollToBottom()
  })

  return { isUserScrolled, scrollToBottom: () => scrollToBottom() }
}
