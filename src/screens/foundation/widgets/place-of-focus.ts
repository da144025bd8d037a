const FOCUSABLE = ['a[href]', 'button', 'input', 'select', 'textarea', '[tabindex="0"]']
  .map(one => `${one}:not(:disabled, [hidden], [tabindex="-1"])`)
  .join()
/** They have a focus of their own, and give it back themselves. */
const DIALOG = '[role="dialog"]'
const LIST = 'tbody, ul, ol'
const LOADING = '[aria-busy="true"]:is(table, ul, ol)'
/** How often it is looked whether a dialog, or what fades, has let go of the focus. */
const PATIENCE = 50
const TRIES = 40
const CHANGES = { childList: true, subtree: true, attributeFilter: ['disabled'] }

/** Between two neighbours, where something was. */
interface Gap {
  parent: Element
  before: Node | null
  /** Which line of a list it was in that went away as a whole, to be loaded anew. */
  line?: number
}

const isUsable = (element: Element) =>
  !element.closest('[inert]') && element.checkVisibility({ visibilityProperty: true })

function controlIn(node: Node | null) {
  if (!(node instanceof Element)) return undefined
  if (node.matches(FOCUSABLE) && isUsable(node)) return node as HTMLElement
  return [...node.querySelectorAll<HTMLElement>(FOCUSABLE)].find(isUsable)
}

/** The first control behind the gap, else before it, among ever more distant relatives. */
function nearestControl({ parent, before, line }: Gap) {
  if (parent.closest(LOADING)) return undefined
  let next = before?.parentNode === parent ? before.nextSibling : parent.firstChild
  while (next && !(next instanceof Element)) next = next.nextSibling
  if (next && line !== undefined) {
    const control = controlIn(next.children[line] ?? next.lastElementChild)
    if (control) return control
  }
  let previous = before?.parentNode === parent ? before : null
  for (let around: Element | null = parent; around && around !== document.body; ) {
    for (; next; next = next.nextSibling) {
      const control = controlIn(next)
      if (control) return control
    }
    for (; previous; previous = previous.previousSibling) {
      const control = controlIn(previous)
      if (control) return control
    }
    if (around.matches(`main, ${DIALOG}`)) return undefined
    next = around.nextSibling
    previous = around.previousSibling
    around = around.parentElement
  }
  return undefined
}

/** Where the gone node was in what is left of the page. */
function gapOf(gone: Node, changes: readonly MutationRecord[]): Gap | undefined {
  let root = gone
  while (root.parentNode) root = root.parentNode
  const change = changes.findLast(({ removedNodes }) => [...removedNodes].includes(root))
  if (!change) return undefined
  const parent = change.target as Element
  if (!parent.isConnected) return gapOf(parent, changes)
  const gap = { parent, before: change.previousSibling }
  if (!(root instanceof Element && root.matches(LIST))) return gap
  return { ...gap, line: [...root.children].findIndex(line => line.contains(gone)) }
}

/**
 * When what a keyboard's user was at goes away, deleted or no longer of use, the focus goes on beside
 * it. Otherwise it would be nowhere, and after a dialog the next Tab would start from the window's top.
 */
export function keepPlaceOfFocus() {
  let isKeyboard = false
  /** The last control on the page, to which dialogs lead back, and the last one in a dialog. */
  let onPage: HTMLElement | undefined
  let inDialog: Element | undefined

  const observer = new MutationObserver(changes => {
    for (const { type, target } of changes) {
      // A button that is disabled while it works loses the focus, and has it again afterwards.
      const isOwn = type === 'attributes' && (target === inDialog || target === onPage)
      if (isOwn && controlIn(target)) goOn(() => controlIn(target), true, 1)
    }
    if (onPage && !onPage.isConnected) {
      // A whole page makes way for another.
      const gap = onPage.closest('main') ? undefined : gapOf(onPage, changes)
      onPage = undefined
      goOn(gap ? () => nearestControl(gap) : () => controlIn(document.querySelector('main')))
    }
    if (inDialog && !inDialog.isConnected) {
      const gap = gapOf(inDialog, changes)
      inDialog = undefined
      goOn(() => (gap?.parent.closest(DIALOG) ? nearestControl(gap) : onPage), true)
    }
  })

  /** What else gives the focus back comes first; a new page may have nothing to offer at once. */
  function goOn(next: () => HTMLElement | undefined, isInDialog = false, tries = TRIES) {
    setTimeout(() => {
      const { activeElement, body } = document
      if (!isKeyboard) return
      if (activeElement !== body) {
        if (!isInDialog && activeElement?.closest(DIALOG)) goOn(next)
        return
      }
      const control = next()
      if (control) control.focus()
      else if (tries > 1) goOn(next, isInDialog, tries - 1)
    }, PATIENCE)
  }

  function note(element: Element | null) {
    if (!element || element === document.body) return
    if (element.closest(DIALOG)) inDialog = element
    else onPage = element as HTMLElement
  }

  addEventListener(
    'pointerdown',
    () => {
      isKeyboard = false
      onPage = undefined
      inDialog = undefined
      observer.disconnect()
    },
    true,
  )
  addEventListener(
    'keydown',
    () => {
      if (!isKeyboard) observer.observe(document.body, CHANGES)
      isKeyboard = true
      note(document.activeElement)
    },
    true,
  )
  addEventListener('focusin', ({ target }) => {
    if (!isKeyboard) return
    // A dialog that forgot where it was opened from.
    if (target === document.body) goOn(() => onPage)
    else note(target as Element)
  })
  addEventListener('focusout', ({ target, relatedTarget }) => {
    const element = target as HTMLElement
    const { parentElement: parent, previousSibling: before, isConnected } = element
    if (!isKeyboard || relatedTarget || !parent || !isConnected || !document.hasFocus()) return
    if (isUsable(element)) return
    // A dialog that closes together with the one above it leaves the focus there.
    if (element.closest(DIALOG)) goOn(() => nearestControl({ parent, before }) ?? onPage, true)
    else goOn(() => nearestControl({ parent, before }))
  })
}
