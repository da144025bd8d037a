/** The grounds of dialogs and drawers, a click on which closes them. */
const VEIL = '.el-overlay, .el-overlay-dialog'

/** Keeps open what the first half of a double click has opened, though the second half meets its veil. */
export function keepOpenOnDoubleClick() {
  addEventListener(
    'click',
    event => {
      const { detail, target } = event
      if (detail > 1 && target instanceof Element && target.matches(VEIL)) event.stopPropagation()
    },
    true,
  )
}
