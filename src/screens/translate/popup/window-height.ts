/*
 * Measures the popup's content and asks the shell for a window height that fits it, within fixed
 * bounds.
 */
import { useResizeObserver } from '@vueuse/core'
import type { Ref } from 'vue'
import { useDesktopBridge } from '../../foundation/bridge'

const WINDOW_HEIGHT_MIN = 144
const WINDOW_HEIGHT_MAX = 320
const TOOLBAR_HEIGHT = 44

/** Keeps the window as high as the toolbar and the content below it. */
export function useWindowHeight(content: Readonly<Ref<HTMLElement | null>>) {
  const { textTranslate } = useDesktopBridge()
  let reported = WINDOW_HEIGHT_MIN

  useResizeObserver(content, ([entry]) => {
    const needed = TOOLBAR_HEIGHT + Math.ceil(entry!.contentRect.height)
    // Content 99.2 high needs 44 + 100 = 144, the minimum; from 276 on, the window stays at 320.
    const height = Math.max(WINDOW_HEIGHT_MIN, Math.min(needed, WINDOW_HEIGHT_MAX))
    if (height === reported) return
    reported = height
    textTranslate.updateHeight(height)
  })
}
