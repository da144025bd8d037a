import type { Chromium } from './chromium'

let resolve: (browser: Chromium) => void
let current: Chromium | undefined

/** The running browser; windows may be asked for before it is there. */
export const browser = new Promise<Chromium>(done => {
  resolve = done
})

export function browserStarted(started: Chromium) {
  current = started
  resolve(started)
}

export function runningBrowser() {
  return current
}
