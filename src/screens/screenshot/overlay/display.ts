import { onScopeDispose, ref, shallowRef } from 'vue'
import type { DetectedWindow, OverlayInitPayload, Point, Rectangle } from '@/shell/bridge/contract'
import { useDesktopBridge } from '../../foundation/bridge'
import type { Capture } from './capture'
import { useScreenshotTranslateStore } from './screenshot-translate-store'
import { contains } from './selection'

/** What the shell tells this window of the display that it covers. */
export function useDisplay(capture: Capture) {
  const { screenshot, pin } = useDesktopBridge()
  const settings = useScreenshotTranslateStore()
  const displayId = Number(new URLSearchParams(location.search).get('displayId'))
  /** In screen coordinates; everything else on this page counts from its upper left corner. */
  const bounds = shallowRef<Rectangle>({ x: 0, y: 0, width: 0, height: 0 })
  const windows = shallowRef<DetectedWindow[]>([])
  const pinCount = ref<number>()
  let isInitialized = false
  let isClaimed = false

  async function initialize(payload: OverlayInitPayload) {
    if (isInitialized) return
    isInitialized = true
    const { x, y } = payload.displayBounds
    bounds.value = payload.displayBounds
    windows.value = (payload.windowList ?? []).map(window => ({
      ...window,
      x: window.x - x,
      y: window.y - y,
    }))
    // A pin may have come or gone since the payload was made.
    pinCount.value ??= payload.pinCount
    try {
      await capture.setBackground(payload)
    } catch (error) {
      console.error(error)
      return
    }
    requestAnimationFrame(() => screenshot.overlayReady(displayId))
  }

  onScopeDispose(screenshot.onStarted(initialize))
  onScopeDispose(
    pin.onCountChanged(({ count }) => {
      pinCount.value = count
    }),
  )
  screenshot.requestInit(displayId)

  /** The user works on this display: the overlays of the others go. */
  function claimSelectionOnce() {
    if (isClaimed) return
    isClaimed = true
    if (displayId) screenshot.claimSelection(displayId)
  }

  function findWindowAtPoint(point: Point) {
    if (settings.config?.enableWindowDetect !== true) return
    return windows.value.find(window => contains(window, point))
  }

  return { bounds, pinCount, claimSelectionOnce, findWindowAtPoint }
}

export type Display = ReturnType<typeof useDisplay>
