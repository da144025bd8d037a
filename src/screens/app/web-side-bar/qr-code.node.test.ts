import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { qrCode } from './qr-code'

const digest = (rows: boolean[][]) => {
  const text = rows.map(row => row.map(isDark => (isDark ? '1' : '0')).join('')).join('\n')
  return createHash('md5').update(text).digest('hex')
}

// The codes were drawn with another tool.
it.each([
  ['https://a.b', 21, '354812d4a7d120463e593b053e87172b'],
  ['https://localhost:18443/web/mobile?channel=3', 29, '913526fd9710181f7fac1fa4b8d0cac5'],
  [`https://example.com/${'x'.repeat(80)}`, 37, 'f884347432698ba5533e6610e6befa1e'],
])('draws %s', (text, size, expected) => {
  const rows = qrCode(text)
  expect(rows.length).toBe(size)
  expect(digest(rows)).toBe(expected)
})
