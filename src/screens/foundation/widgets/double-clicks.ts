/** The grounds of dialogs and drawers, a click on which closes them. */
const VEIL = '.el-overlay, .el-overlay-dialog'
/** Menus, selectors and panels, which a choice closes at once. */
const PANEL = '[popover], [role="listbox"]'

/**
 * The second half of a double click can meet something else than the first: the veil of a dialog that has
 * opened, and would close again, or what lay below a menu that has closed. There it does nothing.
 */
export function holdSecondClicks() {
  let wasInPanel = false
  addEventListener(
    'click',
    event => {
      const { detail, target } = event
      if (!(target instanceof Element)) return
      const isInPanel = target.closest(PANEL) !== null
      if (detail > 1 && (target.matches(VEIL) || (wasInPanel && !isInPanel))) {
        event.preventDefault()
        event.stopPropagation()
      } else wasInPanel = isInPanel
    },
    true,
  )
}
