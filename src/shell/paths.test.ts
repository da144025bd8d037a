import { expect, it, vi } from 'vitest'
import { fileOfPage } from './pages'

vi.mock('electron', () => ({ app: { isPackaged: true }, protocol: {} }))

it.each([
  ['app://suite/main.html#/text-translate', '/pages/main.html'],
  ['app://suite/assets/%E8%AF%8D.png?v=1', '/pages/assets/词.png'],
  ['app://suite/../../etc/passwd', '/pages/etc/passwd'],
  ['app://suite/..%2f..%2fetc%2fpasswd', undefined],
  ['app://suite/..%2fpages-of-others/secret', undefined],
  ['app://suite/%', undefined],
  ['app://suite/a%00.html', undefined],
  ['app://other/main.html', undefined],
])('serves %s from %s', (address, file) => {
  expect(fileOfPage(address, '/pages')).toBe(file)
})
