/** The grounds of dialogs and drawers, a click on which closes them. */
const VEIL = '.el-overlay, .el-overlay-dialog'
/** Menus, selectors and panels, which a choice closes at once. */
const PANEL = '[popover], [role="listbox"]'

/**
 * Keeps the second half of a double click from doing harm: from closing the dialog that the first has
 * opened, from reaching what lay below a menu that has closed, and from opening a link once more.
 */
export function holdSecondClicks() {
  let wasInPanel = false
  addEventListener(
    'click',
    event => {
      const { detail, target } = event
      if (!(target instanceof Element)) return
      const isInPanel = target.closest(PANEL) !== null
      const isBelowPanel = wasInPanel && !isInPanel
      if (detail > 1 && (isBelowPanel || target.matches(VEIL) || target.closest('a'))) {
        event.preventDefault()
        event.stopPropagation()
      } else wasInPanel = isInPanel
    },
    true,
  )
}
