import { ref } from 'vue'

/** The bar folds when its edge is dragged further than this many pixels. */
const THRESHOLD = 30

export function useCollapse() {
  const isCollapsed = ref(false)
  let start = 0

  /** The handle captures the pointer: it keeps its cursor, and the release is heard anywhere. */
  function startDrag(event: PointerEvent) {
    const handle = event.currentTarget as HTMLElement
    handle.setPointerCapture(event.pointerId)
    start = event.clientX
  }

  function endDrag(event: PointerEvent) {
    const distance = event.clientX - start
    if (isCollapsed.value ? distance > THRESHOLD : distance < -THRESHOLD) toggle()
  }

  function toggle() {
    isCollapsed.value = !isCollapsed.value
  }

  return { isCollapsed, toggle, startDrag, endDrag }
}
