import { useEventListener, useTimeoutFn } from '@vueuse/core'
import type { Ref } from 'vue'
import { useFollowEnd } from '../../foundation/follow-end'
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
  returns: () => boolean,
) {
  const { isFollowing, scrollToEnd } = useFollowEnd(list, content, { threshold: SCROLL_THRESHOLD })

  const returning = useTimeoutFn(
    () => {
      if (returns()) scrollToEnd(gentleScroll())
    },
    AUTO_RETURN_DELAY,
    { immediate: false },
  )

  useEventListener(list, 'scroll', () => {
    if (isFollowing.value) returning.stop()
    else returning.start()
  })

  return { isFollowing, scrollToEnd: () => scrollToEnd() }
}
