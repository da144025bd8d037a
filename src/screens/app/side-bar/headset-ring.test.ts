// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import HeadsetRing from './HeadsetRing.vue'

const green = '#0dbb3b'
const yellow = '#ffd718'
const red = '#f53f3f'

it.each([
  [80, 25, { level: 25, color: red, ends: 'round' }],
  [70, undefined, { level: 70, color: green, ends: 'round' }],
  [45, 50, { level: 45, color: yellow, ends: 'round' }],
  [-5, 90, { level: 0, color: red, ends: 'round' }],
  [undefined, 130, { level: 100, color: green, ends: 'butt' }],
])('draws the emptier of %s and %s', (leftBattery, rightBattery, { level, color, ends }) => {
  const ring = mount(HeadsetRing, {
    props: { status: { isReady: true, leftBattery, rightBattery } },
  })
  expect(ring.findAll('circle')[1]?.attributes()).toMatchObject({
    stroke: color,
    'stroke-dasharray': `${level} 100`,
    'stroke-linecap': ends,
  })
})

it('draws the empty track when no level is known', () => {
  expect(
    mount(HeadsetRing, { props: { status: { isReady: true } } }).findAll('circle'),
  ).toHaveLength(1)
})
