import type { Keys } from './keys'
import type { XClient, XEvent } from './x11-types'

const FIRST_KEY = 8
const LAST_KEY = 255
const ASYNC = 1
const SHIFT = 1
/** Caps Lock and Num Lock count as modifiers to X, and must not matter here. */
const LOCKS = [0, 2, 16, 18]
const MODIFIERS = 1 | 4 | 8 | 64

/** The keyboard, as far as key combinations are taken from it for the application. */
export class XKeyboard {
  readonly #client: XClient
  readonly #root: number
  readonly #listeners = new Map<string, () => void>()
  #symbols: number[][] = []

  constructor(client: XClient, root: number) {
    this.#client = client
    this.#root = root
    client.GetKeyboardMapping(FIRST_KEY, LAST_KEY - FIRST_KEY + 1, (_error, rows) => {
      this.#symbols = rows ?? []
    })
  }

  grab({ symbol, modifiers: held }: Keys, press: () => void) {
    const row = this.#symbols.findIndex(symbols => symbols.includes(symbol))
    if (row < 0) return () => {}
    const key = FIRST_KEY + row
    const needsShift = this.#symbols[row]!.indexOf(symbol) === 1
    const modifiers = needsShift ? held | SHIFT : held
    const name = `${key}/${modifiers}`
    for (const lock of LOCKS) {
      this.#client.GrabKey(this.#root, 0, modifiers | lock, key, ASYNC, ASYNC)
    }
    this.#listeners.set(name, press)
    return () => {
      this.#listeners.delete(name)
      for (const lock of LOCKS) this.#client.UngrabKey(this.#root, key, modifiers | lock)
    }
  }

  receive({ keycode, buttons }: XEvent) {
    this.#listeners.get(`${keycode}/${buttons & MODIFIERS}`)?.()
  }
}
