import { useEventListener } from '@vueuse/core'
import Sortable from 'sortablejs'
import { onBeforeUnmount, type Ref, ref, watch } from 'vue'
import { isOver } from '../../foundation/widgets/drags'

/** Lets the children of a list be dragged into another order by their handles. */
export function useDragSorting(
  list: Readonly<Ref<HTMLElement | null | undefined>>,
  {
    handle,
    count,
    move,
  }: {
    /** Selector of what a child is dragged by. */
    handle: string
    /** How many children there are; one alone stays where it is. */
    count: () => number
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
      // A click with an unsteady hand.
      fallbackTolerance: 5,
      ghostClass: 'drag-place',
      dragClass: 'drag-copy',
      scroll: true,
      disabled: count() < 2,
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
        // One that is put back needlessly loses its click, and the next one anywhere is dropped instead.
        if (item.nextSibling !== next) from.insertBefore(item, next)
        if (dragCancelled) return
        if (originalEvent instanceof MouseEvent && !isOver(from, originalEvent)) return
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
  watch(
    count,
    now => {
      // A child may go while another one is dragged: at once, before the list is drawn without it.
      cancelDrag()
      sortable?.option('disabled', now < 2)
    },
    { flush: 'sync' },
  )
  useEventListener('keydown', ({ key }) => key === 'Escape' && cancelDrag())
  useEventListener(window, 'blur', cancelDrag)
  onBeforeUnmount(() => sortable?.destroy())

  return isDragging
}
