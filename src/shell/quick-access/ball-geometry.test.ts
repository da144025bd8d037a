import { expect, it } from 'vitest'
import { firstPosition, panelPosition, snap, visibleBall } from './ball-geometry'

const primary = { x: 0, y: 0, width: 1600, height: 860 }
const left = { x: -1280, y: 100, width: 1280, height: 700 }

it.each([
  ['stays where it is', { x: 700, y: 300 }, { x: 700, y: 300 }],
  ['may reach the upper and lower edge', { x: 8, y: 798 }, { x: 8, y: 798 }],
  ['comes back from beyond the corners', { x: -40, y: -50 }, { x: 8, y: -2 }],
  ['comes back from the other side', { x: 1590, y: 900 }, { x: 1528, y: 798 }],
])('a dropped ball %s', (_, dropped, expected) => expect(snap(dropped, primary)).toEqual(expected))

it.each([
  ['in the corner at first', null, { x: 1520, y: 780 }],
  ['where it was left, on any display', { x: -600, y: 300 }, { x: -600, y: 300 }],
  ['in the corner when its display is gone', { x: 2000, y: 300 }, { x: 1520, y: 780 }],
  ['in the corner when it would hang over an edge', { x: 1540, y: 300 }, { x: 1520, y: 780 }],
])('the ball starts %s', (_, saved, expected) =>
  expect(firstPosition(saved, [primary, left], primary)).toEqual(expected),
)

it.each([
  ['below the ball, right edges aligned', { x: 700, y: 100 }, { x: 576, y: 168 }],
  ['above it where there is no room below', { x: 700, y: 700 }, { x: 576, y: 446 }],
  ['with the left edges aligned beside the left edge', { x: 8, y: 100 }, { x: 20, y: 168 }],
  ['away from the right edge', { x: 1590, y: 100 }, { x: 1416, y: 168 }],
])('the panel opens %s', (_, ball, expected) =>
  expect(panelPosition(visibleBall(ball), { width: 176, height: 250 }, primary)).toEqual(expected),
)
