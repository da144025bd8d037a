import { expect, it } from 'vitest'
import { cleanRangeText } from './range-text'

it.each([
  ['1-3，5-7', '1-3,5-7'],
  ['--2,,-4-', '2,4-'],
  ['1-3-5', '1-3,5'],
  ['1-2-3-4-5', '1-2,3-4,5'],
  ['0-99', '1-20'],
  ['7-3', '7-3'],
  ['a 1 - 3 b', '1-3'],
  ['1;3', '13'],
  ['007-010', '007-010'],
  [Array.from({ length: 101 }, () => '1').join(), Array.from({ length: 100 }, () => '1').join()],
])('reads "%s" as pages', (typed, kept) => {
  expect(cleanRangeText(typed, 20)).toBe(kept)
})
