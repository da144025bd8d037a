import type { Channel } from './messages'

/** Moves the window by what the page's style marks with `-webkit-app-region: drag`. */
export function moveByDragRegions({ post }: Channel) {
  let dragging = false
  /** Where the last press was; the clicks that follow belong to the document, which holds the pointer. */
  let isRegionPressed = false
  let moved: PointerEvent | undefined

  window.addEventListener(
    'pointerdown',
    event => {
      isRegionPressed = event.button === 0 && isDragRegion(event)
      if (!isRegionPressed) return
      dragging = true
      event.stopImmediatePropagation()
      document.documentElement.setPointerCapture(event.pointerId)
      post(['drag', 'start', event.screenX, event.screenY])
    },
    true,
  )
  window.addEventListener(
    'pointermove',
    event => {
      if (!dragging) return
      if (!moved) requestAnimationFrame(flush)
      moved = event
    },
    true,
  )
  for (const end of ['pointerup', 'pointercancel'] as const) {
    window.addEventListener(
      end,
      () => {
        if (!dragging) return
        flush()
        dragging = false
        post(['drag', 'end', 0, 0])
      },
      true,
    )
  }
  window.addEventListener(
    'dblclick',
    () => {
      if (isRegionPressed) post(['drag', 'double', 0, 0])
    },
    true,
  )

  function flush() {
    if (moved) post(['drag', 'move', moved.screenX, moved.screenY])
    moved = undefined
  }
}

/** The nearest element with a region decides: buttons inside a title bar say "no-drag". */
function isDragRegion(event: Event) {
  for (const node of event.composedPath()) {
    if (!(node instanceof Element)) continue
    const region = getComputedStyle(node).getPropertyValue('-webkit-app-region')
    if (region === 'drag' || region === 'no-drag') return region === 'drag'
  }
  return false
}
