import type { ObjectDirective } from 'vue'

const MENU_ITEMS = '[role="menuitem"], [role="menuitemradio"], [role="menuitemcheckbox"]'
const CHOICES = '[role="tab"], [role="radio"]'
const GROUPS = '[role="menu"], [role="tablist"], [role="radiogroup"]'

/** What can take the focus, without what belongs to a group further inside. */
function itemsOf(group: HTMLElement) {
  const items = group.querySelectorAll<HTMLElement>(`${MENU_ITEMS}, ${CHOICES}`)
  return [...items].filter(
    item =>
      item.parentElement?.closest(GROUPS) === group &&
      !item.matches(':disabled, [aria-disabled="true"]'),
  )
}

const isMenu = (group: HTMLElement) => group.matches('[role="menu"]')
const isChosen = (item: HTMLElement) =>
  item.matches('[aria-checked="true"], [aria-selected="true"]')

/** Where the focus begins: at what is chosen, or else at the first. */
export function firstItem(group: HTMLElement) {
  const items = itemsOf(group)
  return items.find(isChosen) ?? items[0]
}

function onKeydown(event: KeyboardEvent) {
  const group = event.currentTarget as HTMLElement
  const items = itemsOf(group)
  const current = items.indexOf((event.target as HTMLElement).closest(`${MENU_ITEMS}, ${CHOICES}`)!)
  if (current < 0 || event.ctrlKey || event.altKey || event.metaKey) return
  const steps: Readonly<Record<string, number>> = {
    ArrowDown: current + 1,
    ArrowUp: current - 1,
    // In a menu they open and close what stands beside it.
    ...(!isMenu(group) && { ArrowRight: current + 1, ArrowLeft: current - 1 }),
    Home: 0,
    End: -1,
  }
  const step = steps[event.key]
  if (step === undefined) return
  event.preventDefault()
  event.stopPropagation()
  const next = items.at(step % items.length)
  next?.focus()
  if (!isMenu(group) && next && !isChosen(next)) next.click()
}

/** Tabs and radio buttons are one stop of the Tab key together. */
function keepOneStop(group: HTMLElement) {
  if (isMenu(group)) return
  const stop = firstItem(group)
  for (const item of itemsOf(group)) item.tabIndex = item === stop ? 0 : -1
}

/**
 * `v-arrow-keys` on a menu, a tab list or a radio group: the arrow keys, Home and End go from one item
 * to the next; tabs and radio buttons are chosen as they are reached.
 */
export const vArrowKeys: ObjectDirective<HTMLElement, void> = {
  mounted(group) {
    group.addEventListener('keydown', onKeydown)
    keepOneStop(group)
  },
  updated: keepOneStop,
}
