/*
 * Keeps the state of a window itself and reports each change at once, without waiting for the
 * browser to confirm it. Bounds and window state go to the browser as well, but only between
 * `attach` and `detach`; what is set earlier is remembered and sent on attaching. All surfaces
 * share `focused`, so that at most one of them has the focus.
 */
import type { Protocol } from 'devtools-protocol'
import type { Rectangle } from 'electron'
import type { Target } from '../chromium'
import { runningBrowser } from '../runtime'
import type { ReportState, Surface, WindowLook } from './surface'

let focused: PlainSurface | undefined

/**
 * A window driven through the browser alone: without a display, and on systems whose window manager
 * can't be reached from here. What the browser can't do is only remembered.
 */
export class PlainSurface implements Surface {
  readonly #report: ReportState
  #target: Target | undefined
  #windowId: number | undefined
  #bounds: Rectangle
  #state: Protocol.Browser.WindowState = 'normal'
  /**
   * Where to return from minimised or full screen: either normal or maximised, no other state is
   * kept here.
   */
  #before: Protocol.Browser.WindowState = 'normal'

  constructor(bounds: Rectangle, report: ReportState) {
    this.#bounds = bounds
    this.#report = report
  }

  async attach(target: Target) {
    this.#target = target
    const { windowId } = await target.session.send('Browser.getWindowForTarget', {})
    this.#windowId = windowId
    // Needs the window's number from the line before, as `#send` drops everything without it.
    this.setBounds(this.#bounds)
    if (this.#state !== 'normal') this.#apply()
  }

  detach() {
    this.#windowId = undefined
    this.blur()
  }

  setBounds(bounds: Rectangle) {
    this.#bounds = bounds
    this.#report({ bounds })
    this.#send({ left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height })
  }

  show(activate: boolean) {
    this.#report({ visible: true })
    if (activate) this.focus()
  }

  hide() {
    this.blur()
    this.#report({ visible: false })
  }

  focus() {
    if (focused === this) return
    // Has to come before the assignment: `blur` does nothing for a surface that is no longer
    // `focused`, and the loss would go unreported.
    focused?.blur()
    focused = this
    this.#target?.session.post('Page.bringToFront')
    this.#report({ focused: true })
  }

  blur() {
    if (focused !== this) return
    focused = undefined
    this.#report({ focused: false })
  }

  minimize() {
    this.blur()
    this.#change('minimized')
  }

  maximize() {
    this.#change('maximized')
  }

  setFullScreen(on: boolean) {
    this.#change(on ? 'fullscreen' : this.#before)
  }

  restore() {
    // Maximised, then minimised: the first call gives maximised again, the second normal.
    this.#change(this.#state === 'minimized' ? this.#before : 'normal')
  }

  setLook(_look: WindowLook) {}

  async reshape() {}

  #change(state: Protocol.Browser.WindowState) {
    if (state === this.#state) return
    this.#before = this.#state === 'maximized' ? 'maximized' : 'normal'
    this.#state = state
    this.#apply()
    this.#report({
      minimized: state === 'minimized',
      maximized: state === 'maximized',
      fullScreen: state === 'fullscreen',
    })
  }

  #apply() {
    // The browser refuses some direct changes, such as from minimised to full screen, so each one
    // passes through normal.
    this.#send({ windowState: 'normal' })
    if (this.#state !== 'normal') this.#send({ windowState: this.#state })
  }

  #send(bounds: Protocol.Browser.Bounds) {
    if (this.#windowId === undefined) return
    const { browser } = runningBrowser()!.connection
    browser.post('Browser.setWindowBounds', { windowId: this.#windowId, bounds })
  }
}
