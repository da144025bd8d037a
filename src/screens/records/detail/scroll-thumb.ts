const MIN_HEIGHT = 12
const OFFSET = 20
const END = 8

export interface ScrollView {
  top: number
  height: number
  /** Height of everything that can be scrolled through. */
  content: number
}

function heightOf({ height, content }: ScrollView) {
  return Math.max(MIN_HEIGHT, height === content ? 0 : (height / content) * height)
}

/** Where the thumb stands beside the visible part, in pixels. */
export function thumbOf(view: ScrollView) {
  const height = heightOf(view)
  const top = (view.top / view.content) * view.height + OFFSET
  return { height, top: Math.min(top, view.height - height - END) }
}

/** The scroll position for a thumb that is dragged to a place; the whole way is within reach. */
export function scrollOfDrag(view: ScrollView, top: number) {
  const way = view.content - view.height
  const position = ((top - OFFSET) / (view.height - heightOf(view))) * way
  return Math.min(way, Math.max(0, position))
}
