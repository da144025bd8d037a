import { ref } from 'vue'
import { isDesktopApp } from '../../foundation/bridge'

/** The bar folds when its edge is dragged further than this many pixels. */
const THRESHOLD = 30

export function useCollapse() {
  // In a plain browser the pages bring a navigation of their own.
  const isCollapsed = ref(!isDesktopApp)

  function startDrag({ currentTarget, pointerId, clientX: start }: PointerEvent) {
    // Keeps the handle's cursor wherever the pointer goes.
    const handle = currentTarget as HTMLElement
    handle.setPointerCapture(pointerId)
    const end = ({ clientX }: PointerEvent) => fold(clientX - start)
    window.addEventListener('pointerup', end, { once: true })
  }

  function fold(distance: number) {
    if (isCollapsed.value ? distance > THRESHOLD : distance < -THRESHOLD) toggle()
  }

  function toggle() {
    isCollapsed.value = !isCollapsed.value
  }

  return { isCollapsed, toggle, startDrag }
}
