import { useEventListener } from '@vueuse/core'
import { computed, nextTick, type Ref, ref, watch } from 'vue'
import { gentleScroll } from '../gentle-scroll'

/** Pixels below the visible part that still count as the end. */
const NEAR = 5
const SMOOTH_SCROLL = 500

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))

/**
 * Keeps the end of a growing text in view, but only for a reader who is there. Everybody else gets a
 * button that leads there, once for each text.
 */
export function useReadingEnd(
  body: Readonly<Ref<HTMLElement | null>>,
  text: () => string,
  { fromStart = false } = {},
) {
  const isAway = ref(false)
  const isDismissed = ref(false)
  const showsButton = computed(() => isAway.value && !isDismissed.value)
  let isFollowing = fromStart
  /** The panel scrolls by itself, which says nothing about the reader. */
  let isOwnScroll = false

  function look() {
    const { scrollHeight = 0, clientHeight = 0, scrollTop = 0 } = body.value ?? {}
    const overflows = scrollHeight > clientHeight
    isAway.value = overflows && scrollHeight - scrollTop - clientHeight > NEAR
    return overflows
  }

  let lastTop = 0

  useEventListener(body, 'scroll', () => {
    const top = body.value?.scrollTop ?? 0
    const goesUp = top < lastTop
    lastTop = top
    if (isOwnScroll || !look()) return
    if (!isAway.value) isFollowing = true
    else if (goesUp) isFollowing = false
    // Paragraphs take their real height only when they come into sight, which moves the end.
    else if (isFollowing) void follow()
  })

  // Its scrolling may fall into one of the panel's own.
  useEventListener(
    body,
    'wheel',
    ({ deltaY }: WheelEvent) => {
      if (deltaY < 0 && look()) isFollowing = false
    },
    { passive: true },
  )

  /** The text often grows several times between two frames. */
  let isWaiting = false

  /** What the panel shows has grown. */
  async function follow() {
    if (isWaiting) return
    isWaiting = true
    await nextTick()
    await nextFrame()
    isWaiting = false
    if (!isFollowing) return void look()
    isOwnScroll = true
    body.value?.scrollTo({ top: body.value.scrollHeight })
    isAway.value = false
    await nextFrame()
    isOwnScroll = false
  }
  watch(text, follow)

  function scrollToEnd() {
    isDismissed.value = true
    isFollowing = true
    isOwnScroll = true
    body.value?.scrollTo({ top: body.value.scrollHeight, behavior: gentleScroll() })
    setTimeout(() => {
      isOwnScroll = false
    }, SMOOTH_SCROLL)
  }

  /** Another text begins. */
  function restart() {
    isDismissed.value = false
    isAway.value = false
    isFollowing = fromStart
    body.value?.scrollTo({ top: 0 })
  }

  return { showsButton, follow, scrollToEnd, restart }
}
