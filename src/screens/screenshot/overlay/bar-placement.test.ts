/*
 * Checks where placeBar puts a bar 400 wide on a display of 1000 by 800, one selection for each
 * rule.
 */
import { expect, it } from 'vitest'
import { placeBar } from './bar-placement'

const display = { width: 1000, height: 800 }

// The third and fourth cases straddle the limit: 100 + 644 + 8 + 48 is exactly 800, one more goes
// above.
it.each([
  ['below, right ends in line', [300, 100, 500, 200], [400, 308]],
  ['from the left where the bar is wider', [20, 100, 200, 100], [20, 208]],
  ['below as long as it fits', [300, 100, 500, 644], [400, 752]],
  ['above where there is no room below', [300, 100, 500, 645], [400, 44]],
  ['inside where there is none above either', [300, 63, 500, 700], [400, 707]],
  ['on the display, for a window that reaches beyond it', [500, -8, 900, 900], [600, 752]],
])('puts the bar %s', (_, [x, y, width, height], [left, top]) => {
  const selection = { x: x!, y: y!, width: width!, height: height! }
  expect(placeBar(selection, display, 400)).toEqual({ x: left, y: top })
})
