// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { eventToAccelerator, formatForDisplay } from './accelerators'

afterEach(() => vi.unstubAllGlobals())

const press = (key: string, held = '', code = '') => ({
  key,
  code,
  ctrlKey: held.includes('C'),
  metaKey: held.includes('M'),
  altKey: held.includes('A'),
  shiftKey: held.includes('S'),
})

it.each([
  ['Alt', 'CA', undefined],
  ['s', 'CA', 'Control+Alt+S'],
  ['s', 'MA', 'Command+Alt+S'],
  ['s', '', undefined],
  ['5', '', undefined],
  ['F5', '', 'F5'],
  ['F5', 'S', 'Shift+F5'],
  ['+', 'CS', 'Control+Shift+Plus'],
  ['!', 'CS', 'Control+Shift+!'],
  ['ArrowUp', 'C', 'Control+Up'],
  ['Home', 'C', undefined],
  ['Tab', 'S', 'Shift+Tab'],
  ['ы', 'CA', 'Control+Alt+S', 'KeyS'],
  ['é', 'C', 'Control+2', 'Digit2'],
])('the key %s with %s held is the combination %s', (key, held, expected, code?: string) =>
  expect(eventToAccelerator(press(key, held, code))).toBe(expected),
)

it.each([
  ['ß', 'A', 'KeyS', 'Alt+S'],
  ['@', 'A', 'KeyL', 'Alt+L'],
  ['Dead', 'A', 'KeyE', 'Alt+E'],
  // As on French keyboards.
  ['a', 'M', 'KeyQ', 'Command+Q'],
])(
  'on macOS the key %s with %s held is the combination of its place, %s',
  (key, held, code, expected) => {
    vi.stubGlobal('navigator', { userAgent: 'Macintosh' })
    expect(eventToAccelerator(press(key, held, code))).toBe(expected)
  },
)

it.each([
  ['Win32', 'Control+Command+Plus', 'Ctrl+Win+Plus'],
  ['Macintosh', 'Control+Command+S', '⌃⌘S'],
  ['Macintosh', 'Shift+F5', '⇧F5'],
  ['Macintosh', '', ''],
])('on %s %s shows as %s', (userAgent, accelerator, shown) => {
  vi.stubGlobal('navigator', { userAgent })
  expect(formatForDisplay(accelerator)).toBe(shown)
})
