/*
 * Checks how wheel movements become steps and where repeated zooming stops.
 */
import { expect, it } from 'vitest'
import { createWheel, nextZoom } from './zoom'

it.each([
  { deltas: [-40], steps: [1] },
  { deltas: [300, 10], steps: [-1, 0] },
  { deltas: [10, 10, 10, 10], steps: [0, 0, 0, -1] },
  { deltas: [30, -30], steps: [0, 0] },
])('gathers the wheel movements $deltas into the steps $steps', ({ deltas, steps }) => {
  // One wheel serves the whole row, so its sum carries over from one movement to the next.
  expect(deltas.map(createWheel())).toEqual(steps)
})

// The lower limit is 60 over the shorter side: 60 / 350 gives 0.171429, and 60 / 30 gives 2, above
// the starting zoom.
it.each([
  { size: [300, 200], direction: 1, end: 10 },
  { size: [300, 200], direction: -1, end: 0.3 },
  { size: [700, 350], direction: -1, end: 0.171429 },
  { size: [30, 90], direction: -1, end: 2 },
] as const)('stays at $end once a picture of $size has got there', ({ size, direction, end }) => {
  const [width, height] = size
  const seen = [1]
  for (let step = 0; step < 100; step++) {
    seen.push(nextZoom(seen.at(-1)!, direction, { width, height }))
  }
  expect(seen.at(-1)).toBe(end)
  // Repeated exact matches show that the limit doesn't drift.
  expect(seen.filter(zoom => zoom === end).length).toBeGreaterThan(5)
})
