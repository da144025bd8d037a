import { useEventListener } from '@vueuse/core'

/** How long the pointer may be elsewhere on its way to the menu. */
const PATIENCE = 500

/** Only one is ever open. */
const openMenu = () => document.querySelector<HTMLElement>('.card-menu > :popover-open')

/** A menu belongs to its card, so pointing at the one counts as pointing at the other. */
function closeUnlessPointedAt() {
  const menu = openMenu()
  if (!menu?.closest('.card')?.matches(':is(:hover, :has(:hover))')) menu?.hidePopover()
}

/** The pointer has left a card. */
export function closeMenuSoon() {
  if (openMenu()) setTimeout(closeUnlessPointedAt, PATIENCE)
}

/** A menu goes when its card moves away from it. */
export function useCardMenus() {
  useEventListener(document, 'scroll', closeUnlessPointedAt, { capture: true, passive: true })
  useEventListener('resize', () => openMenu()?.hidePopover())
}
