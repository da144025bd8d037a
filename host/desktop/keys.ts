/** X's numbers for the keys that accelerators name; printable characters are their own numbers. */
const named: Record<string, number> = {
  plus: 0x2b,
  space: 0x20,
  tab: 0xff09,
  backspace: 0xff08,
  enter: 0xff0d,
  return: 0xff0d,
  escape: 0xff1b,
  esc: 0xff1b,
  delete: 0xffff,
  insert: 0xff63,
  home: 0xff50,
  left: 0xff51,
  up: 0xff52,
  right: 0xff53,
  down: 0xff54,
  pageup: 0xff55,
  pagedown: 0xff56,
  end: 0xff57,
  printscreen: 0xff61,
}

const SHIFT = 1
const CONTROL = 4
const ALT = 8
const SUPER = 64

const modifiers: Record<string, number> = {
  shift: SHIFT,
  control: CONTROL,
  ctrl: CONTROL,
  commandorcontrol: CONTROL,
  cmdorctrl: CONTROL,
  alt: ALT,
  option: ALT,
  altgr: ALT,
  super: SUPER,
  meta: SUPER,
  command: SUPER,
  cmd: SUPER,
}

export interface Keys {
  /** X's number of the symbol on the key. */
  symbol: number
  modifiers: number
}

function symbolOf(key: string) {
  if (key.length === 1) return key.codePointAt(0)
  const [, number] = /^f(\d{1,2})$/.exec(key) ?? []
  return number ? 0xffbd + Number(number) : named[key]
}

/** Reads an accelerator such as "Control+Alt+S"; gives nothing for a text that names no keys. */
export function parseAccelerator(accelerator: string): Keys | undefined {
  const parts = accelerator.toLowerCase().split('+')
  const symbol = symbolOf(parts.pop()!)
  const held = parts.map(part => modifiers[part])
  if (!symbol || held.includes(undefined)) return undefined
  return { symbol, modifiers: held.reduce<number>((all, one) => all | one!, 0) }
}
