import { useEventListener } from '@vueuse/core'

/** How long the pointer may be elsewhere on its way to the menu. */
const PATIENCE = 500

const close = (card: string) =>
  document.querySelector<HTMLElement>(`${card} .card-menu > :popover-open`)?.hidePopover()

/** A menu belongs to its card, so pointing at the one counts as pointing at the other. */
const closeUnlessPointedAt = () => close('.card:not(:hover)')

/** The pointer has left a card. */
export const closeMenuSoon = () => setTimeout(closeUnlessPointedAt, PATIENCE)

/** A menu goes when its card moves away from it. */
export function useCardMenus() {
  useEventListener(document, 'scroll', closeUnlessPointedAt, { capture: true, passive: true })
  useEventListener('resize', () => close('.card'))
}
