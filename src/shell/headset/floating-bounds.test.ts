/*
 * Checks that whatever was remembered of the floating window becomes usable bounds: each row sends
 * its stored value through readBounds and then fitBounds, as the two work together.
 */
import { expect, it } from 'vitest'
import { fitBounds, readBounds } from './floating-bounds'

const display = { x: 0, y: 0, width: 1920, height: 1040 }

// Without a position the window is centred near the lower edge: (1920 - 744) / 2 = 588 and 1040 -
// 190 - 48 = 802.
it.each([
  ['the first time', {}, display, { x: 588, y: 802, width: 744, height: 190 }],
  [
    'a width below the smallest',
    { width: 300 },
    display,
    { x: 780, y: 802, width: 360, height: 190 },
  ],
  [
    'larger than the display',
    { x: 500, y: 900, width: 5000, height: 4000 },
    display,
    { x: 32, y: 32, width: 1888, height: 1008 },
  ],
  [
    'on a display that is gone',
    { x: 4000, y: -900, width: 744, height: 190 },
    display,
    { x: 1176, y: 0, width: 744, height: 190 },
  ],
  [
    'a work area narrower than the window can be',
    { x: 0, y: 0 },
    { ...display, x: 100, width: 300 },
    { x: 40, y: 0, width: 360, height: 190 },
  ],
  [
    'texts in place of numbers',
    { x: '5', y: null, width: '900' },
    display,
    { x: 588, y: 802, width: 744, height: 190 },
  ],
])('fits the window into its display: %s', (_, stored, area, bounds) => {
  expect(fitBounds(readBounds(stored), area)).toEqual(bounds)
})
