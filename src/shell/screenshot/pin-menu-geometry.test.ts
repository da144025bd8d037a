/*
 * Checks where a pin's menu opens, with the menu and window heights computed by the same functions
 * that the real menu uses.
 */
import { expect, it } from 'vitest'
import { adjustPosition, computeMenuHeight, computeWindowHeight } from './pin-menu-geometry'

const desktop = { x: 0, y: 0, width: 1920, height: 1040 }
const belowMenuBar = { x: 0, y: 25, width: 1440, height: 875 }
/**
 * A display left of the primary one has negative coordinates; its right edge is at 0.
 */
const onTheLeft = { x: -1280, y: 0, width: 1280, height: 1024 }

it.each([
  ['opens at the cursor', desktop, [600, 400], true, [600, 400]],
  ['flips in the lower right corner and keeps its room', desktop, [1900, 1030], true, [1640, 824]],
  ['leaves room for its window at the right edge', desktop, [1850, 500], false, [1640, 500]],
  ['opens upwards with all of the menu above the cursor', desktop, [600, 900], true, [600, 732]],
  ['stays below a menu bar', belowMenuBar, [300, 10], true, [300, 25]],
  ['stays on its display', onTheLeft, [-5, 5], true, [-280, 5]],
])('%s', (_, area, [x = 0, y = 0], hasText, expected) => {
  // With text the menu is 168 high and its window 216. At 1900, 1030 the menu flips to 1772, 862,
  // and the window's size then pulls it back to 1640, 824.
  const texts = { hasOriginalText: hasText, hasTranslatedText: false }
  const visible = { width: 128, height: computeMenuHeight(texts) }
  const window = { width: 280, height: computeWindowHeight(texts) }
  const placed = adjustPosition({ x, y }, visible, window, area)
  expect([placed.x, placed.y]).toEqual(expected)
})
