const isInDialog = (element: Element) => element.closest('[role="dialog"]') !== null
const isDialogOpen = () =>
  [...document.querySelectorAll('[role="dialog"]')].some(dialog => dialog.checkVisibility())

/**
 * A dialog that has deleted what it was opened from leaves the focus nowhere, and Tab would start from the
 * window's top: it goes on where the user was on the page.
 */
export function keepPlaceOfFocus() {
  /** Stays in its place when what it holds goes away. */
  const place = document.createRange()
  place.selectNode(document.body)
  const note = ({ target }: Event) => {
    if (target instanceof Element && !isInDialog(target)) place.selectNode(target)
  }
  addEventListener('focusin', note)
  addEventListener('pointerdown', note, true)
  addEventListener(
    'keydown',
    ({ key }) => {
      if (key !== 'Tab' || document.activeElement !== document.body || isDialogOpen()) return
      const mark = document.createElement('span')
      mark.tabIndex = -1
      place.insertNode(mark)
      mark.focus({ preventScroll: true })
      mark.remove()
    },
    true,
  )
}
