// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { formatFileName } from './text-width'

beforeEach(() => {
  const context = {
    font: '',
    measureText: (text: string) => ({ width: text.length * Number.parseInt(context.font, 10) }),
  }
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, 'getContext')
  getContext.mockReturnValue(context as unknown as RenderingContext)
})

it.each([
  ['abcdefghij', 10, 'abcdefghij'],
  ['abcdefghijklmnopqrst', 19, 'abcdefgh...mnopqrst'],
  ['abcdefghijklmnopqrst', 12, 'abcd...qrst'],
  ['abcdefghijklmnopqrst', 0, '...'],
  ['ab', 1, '...'],
])('shortens %j for %i characters to %j', (name, characters, shown) => {
  expect(formatFileName(name, characters * 14)).toBe(shown)
  expect(formatFileName(name, characters * 20, 20)).toBe(shown)
})
