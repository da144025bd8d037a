import { useEventListener } from '@vueuse/core'
import { computed, ref } from 'vue'

/** Follows the pointer from a press to its release, wherever it goes. `begin` gives what the drag starts from. */
export function useVerticalDrag(
  begin: () => number,
  move: (start: number, distance: number) => void,
) {
  const drag = ref<{ y: number; start: number }>()
  const whileDragged = computed(() => (drag.value ? window : undefined))

  useEventListener(whileDragged, 'pointermove', (event: PointerEvent) => {
    if (drag.value) move(drag.value.start, event.clientY - drag.value.y)
  })
  useEventListener(whileDragged, ['pointerup', 'pointercancel'], () => {
    drag.value = undefined
  })

  return {
    isDragging: computed(() => drag.value !== undefined),
    startDrag({ clientY }: PointerEvent) {
      drag.value = { y: clientY, start: begin() }
    },
  }
}
