import { computed, shallowRef } from 'vue'
import type { DetectedWindow, Point } from '@/shell/bridge/contract'
import type { Display } from './display'
import { clamp, distance, handleCursors } from './selection'
import type { Selector } from './selector'
import type { StateMachine } from './state-machine'
import type { Translation } from './translation'

/** A press that moves this far is a drag, in pixels. */
const DRAG_THRESHOLD = 5
const PRIMARY = 0

interface Press {
  at: Point
  window?: DetectedWindow
}

/** On whole pixels, and on this display also while a drag goes on beyond it. */
const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({
  x: clamp(Math.round(clientX), 0, innerWidth),
  y: clamp(Math.round(clientY), 0, innerHeight),
})

/** Reads the pointer's way over the display: a window clicked, a region drawn, moved or reshaped. */
export function useGestures(
  { bounds, claimSelectionOnce, findWindowAtPoint }: Display,
  selector: Selector,
  { state, transition }: StateMachine,
  { runTranslate, cancelTranslate, dropResult }: Translation,
  closeOverlay: () => void,
) {
  /** Where the pointer rests, or rested before its button went down. */
  const pointer = shallowRef<Point>()
  /** A press that may still become a click on a window or the start of a drag. */
  let press: Press | undefined

  const hoveredWindow = computed(() =>
    state.value === 'idle' && pointer.value ? findWindowAtPoint(pointer.value) : undefined,
  )

  const cursor = computed(() => {
    if (state.value === 'idle' || state.value === 'selecting') return 'crosshair'
    const handle = pointer.value && selector.detectHandle(pointer.value)
    return handle ? handleCursors[handle] : 'default'
  })

  function handleMouseDown(event: PointerEvent) {
    claimSelectionOnce()
    if (event.button !== PRIMARY) return
    const point = pointOf(event)
    pointer.value = point
    if (state.value === 'idle') {
      press = { at: point, window: hoveredWindow.value }
      return
    }
    const handle = selector.detectHandle(point)
    if (state.value === 'selecting' || !handle) return
    selector.startAdjust(handle, point)
    hold(event)
  }

  function handleMouseMove(event: PointerEvent) {
    const point = pointOf(event)
    if (press) {
      if (distance(press.at, point) < DRAG_THRESHOLD) return
      transition('selecting')
      selector.startNewDrag(press.at)
      selector.updateNewDrag(point)
      press = undefined
      hold(event)
    } else if (state.value === 'selecting') {
      selector.updateNewDrag(point)
    } else if (selector.isAdjusting.value) {
      selector.updateAdjust(point, bounds.value)
    } else {
      pointer.value = point
    }
  }

  function handleMouseUp(event: PointerEvent) {
    if (event.button !== PRIMARY) return
    const clicked = press?.window
    press = undefined
    pointer.value = pointOf(event)
    if (clicked) {
      selector.setFromWindow(clicked)
      runTranslate()
    } else if (state.value === 'selecting') {
      if (selector.endNewDrag().ok) runTranslate()
      else transition('idle')
    } else if (selector.isAdjusting.value && selector.endAdjust().changed) {
      runTranslate()
    }
  }

  function handleMouseLeave() {
    pointer.value = undefined
    press = undefined
  }

  /** One step back: from the selection to none, from none to the screen as it was. */
  function handleContextMenu() {
    press = undefined
    if (!selector.selection.value) return closeOverlay()
    cancelTranslate()
    dropResult()
    selector.reset()
    transition('idle')
  }

  return {
    hoveredWindow,
    cursor,
    handlers: {
      pointerdown: handleMouseDown,
      pointermove: handleMouseMove,
      pointerup: handleMouseUp,
      pointerleave: handleMouseLeave,
      contextmenu: handleContextMenu,
    },
  }
}

/** The drag stays ours beyond the edge of the window and over the action bar. */
function hold({ currentTarget, pointerId }: PointerEvent) {
  ;(currentTarget as HTMLElement).setPointerCapture(pointerId)
}
