import { expect, it } from 'vitest'
import { hasUnsupportedFirmware } from './firmware'

it.each([
  ['1.0.1', true],
  ['v1.0.1.9', true],
  [' 1.0.1.012 ', false],
  ['1.0.1.12.0', false],
  ['V1.0.2', false],
  ['1.0.1.12-beta', false],
  ['0', false],
  ['', false],
])('finds %j too old: %s', (version, isTooOld) => {
  expect(hasUnsupportedFirmware({ firmwareVersion: '1.0.2', leftVersion: version })).toBe(isTooOld)
})
