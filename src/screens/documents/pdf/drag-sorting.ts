import { useEventListener } from '@vueuse/core'
import Sortable from 'sortablejs'
import { onBeforeUnmount, type Ref, ref, watch } from 'vue'

/** Lets the children of a list be dragged into another order by their handles. */
export function useDragSorting(
  list: Readonly<Ref<HTMLElement | null | undefined>>,
  {
    handle,
    isEnabled,
    move,
  }: {
    /** Selector of what a child is dragged by. */
    handle: string
    isEnabled: () => boolean
    move: (from: number, to: number) => void
  },
) {
  const isDragging = ref(false)
  let dragCancelled = false
  let sortable: Sortable | undefined
  /** Where the dragged element belongs until the list is drawn anew. */
  let next: Node | null = null

  function create(element: HTMLElement) {
    return Sortable.create(element, {
      handle,
      animation: 200,
      // The system's own dragging would reach the area that takes files.
      forceFallback: true,
      fallbackOnBody: true,
      ghostClass: 'drag-place',
      dragClass: 'drag-copy',
      scroll: true,
      disabled: !isEnabled(),
      onChoose: ({ item }) => {
        next = item.nextSibling
      },
      onStart() {
        isDragging.value = true
        dragCancelled = false
      },
      onEnd({ item, from, oldIndex, newIndex, ...event }) {
        isDragging.value = false
        const { originalEvent } = event as { originalEvent?: Event }
        from.insertBefore(item, next)
        if (dragCancelled || !isInside(from, originalEvent)) return
        if (oldIndex !== undefined && newIndex !== undefined && oldIndex !== newIndex) {
          move(oldIndex, newIndex)
        }
      },
    })
  }

  function cancelDrag() {
    if (!isDragging.value) return
    dragCancelled = true
    for (const type of ['pointerup', 'mouseup']) {
      document.dispatchEvent(new MouseEvent(type, { bubbles: true }))
    }
  }

  watch(
    list,
    element => {
      sortable?.destroy()
      sortable = element ? create(element) : undefined
    },
    { flush: 'post' },
  )
  watch(isEnabled, enabled => sortable?.option('disabled', !enabled))
  useEventListener('keydown', ({ key }) => key === 'Escape' && cancelDrag())
  useEventListener(window, 'blur', cancelDrag)
  onBeforeUnmount(() => sortable?.destroy())

  return isDragging
}

function isInside(element: HTMLElement, event?: Event) {
  if (!(event instanceof MouseEvent)) return true
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const { clientX, clientY } = event
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
}
