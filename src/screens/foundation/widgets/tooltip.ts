/*
 * Shows one shared bubble for whichever element is pointed at or focused by keyboard. The
 * directive stores each element's text and side in `tips`, and `show` reads them only when the
 * delay has passed, so a text changed meanwhile is the one shown. `owner` tells whose bubble is
 * open, so that an element can close only its own. A single timer serves all elements: a new wait
 * replaces the one before.
 */
import './tooltip.css'
import type { DirectiveBinding, ObjectDirective } from 'vue'

type Side = 'top' | 'right' | 'bottom'

interface Tip {
  text: string
  side: Side
  /** Only while the element has no room for its own text. */
  whenCut: boolean
}

const DELAY = 400
const GAP = 8

const tips = new WeakMap<HTMLElement, Tip>()
let bubble: HTMLElement | undefined
let owner: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined

function show(element: HTMLElement) {
  const tip = tips.get(element)
  const isNeeded = !tip?.whenCut || element.scrollWidth > element.clientWidth
  // An empty text also closes a bubble that is already open for this element.
  if (!tip?.text || !isNeeded) return hide(element)
  if (!bubble) {
    bubble = Object.assign(document.createElement('div'), { className: 'tooltip' })
    bubble.popover = 'manual'
    document.body.append(bubble)
  }
  owner = element
  bubble.textContent = tip.text
  // It has to be shown before `place` measures it, as a hidden popover has no size.
  bubble.showPopover()
  place(bubble, element.getBoundingClientRect(), tip.side)
}

function place(tip: HTMLElement, around: DOMRect, side: Side) {
  const { width, height } = tip.getBoundingClientRect()
  const left = side === 'right' ? around.right + GAP : around.left + (around.width - width) / 2
  const top = {
    top: around.top - height - GAP,
    right: around.top + (around.height - height) / 2,
    bottom: around.bottom + GAP,
  }[side]
  // Keeps the gap at both edges: with 1000 pixels of window and a width of 200, left stays between
  // 8 and 792. A bubble too large for the window starts at 8.
  const within = (value: number, room: number) => Math.max(GAP, Math.min(value, room - GAP))
  tip.style.left = `${within(left, innerWidth - width)}px`
  tip.style.top = `${within(top, innerHeight - height)}px`
}

function showSoon(element: HTMLElement) {
  clearTimeout(timer)
  timer = setTimeout(show, DELAY, element)
}

function hide(element: HTMLElement) {
  // Comes before the owner check, so that leaving during the delay cancels a bubble nobody owns
  // yet.
  clearTimeout(timer)
  if (owner !== element) return
  owner = undefined
  bubble?.hidePopover()
}

function keep(
  element: HTMLElement,
  { value, arg = 'top', modifiers }: DirectiveBinding<string, 'cut', Side>,
) {
  tips.set(element, { text: value, side: arg, whenCut: !!modifiers.cut })
}

/**
 * `v-tooltip="text"`, or `v-tooltip:right="text"` for another side: a short text for whoever points at
 * the element. With `.cut` only where the element's own text is cut.
 */
export const vTooltip: ObjectDirective<HTMLElement, string, 'cut', Side> = {
  mounted(element, binding) {
    keep(element, binding)
    element.addEventListener('pointerenter', ({ buttons }) => {
      // Something is being dragged across it.
      if (buttons === 0) showSoon(element)
    })
    element.addEventListener('focus', () => {
      if (element.matches(':focus-visible')) showSoon(element)
    })
    for (const end of ['pointerleave', 'pointerdown', 'blur', 'keydown']) {
      element.addEventListener(end, () => hide(element))
    }
  },
  updated(element, binding) {
    keep(element, binding)
    if (owner === element) show(element)
  },
  beforeUnmount: hide,
}
