import type { Channel } from './messages'

const QUIET = 60

/** Tells the shell when a transparent page may have changed its outline. */
export function tellRepaints({ post }: Channel) {
  let waiting: number | undefined
  const tell = () => {
    clearTimeout(waiting)
    waiting = window.setTimeout(() => requestAnimationFrame(() => post(['repainted'])), QUIET)
  }
  const changes = { attributes: true, characterData: true, childList: true, subtree: true }
  new MutationObserver(tell).observe(document, changes)
  for (const event of ['load', 'resize', 'transitionend', 'animationend', 'mouseover']) {
    window.addEventListener(event, tell, true)
  }
}
