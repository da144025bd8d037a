/** The first argument of Electron's events: a listener may prevent what would follow. */
export class HostEvent {
  defaultPrevented = false

  preventDefault() {
    this.defaultPrevented = true
  }
}
