/*
 * Serves photos that are drawn as SVG on request, and returns the function that builds their
 * addresses. An address carries all that the drawing depends on: kind and number in the path, the
 * lines in the query. No picture is stored, so the same address gives the same drawing each time.
 */
import type { Endpoints } from '../endpoints'

const PATH = '/files/photos'

const grounds = ['#35524a', '#7a4b2a', '#274060', '#5c3a58', '#3f4c5a']
/**
 * Signs that XML would read as markup become numeric references, so a line with an ampersand, code
 * 38, still gives a well-formed picture.
 */
const escaped = (text: string) => text.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)

/** Drawn photos of signs and menus, so that the service needs no pictures of its own. */
export function registerPhotos({ http, origin }: Endpoints) {
  http(`${PATH}/*`, ({ path, query }) => {
    // A path without a number ends up as NaN here and gets the 404 below.
    const number = Number(/(\d+)\.svg$/.exec(path)?.[1])
    const lines = query.getAll('line')
    if (Number.isNaN(number) || lines.length === 0) return { status: 404, body: 'Not found' }
    const isLayer = path.startsWith(`${PATH}/layer/`)
    return {
      headers: { 'Content-Type': 'image/svg+xml' },
      body: draw(number, lines, isLayer),
    }
  })

  /** A photo with these lines on it; "layer" holds the lines alone, to be laid over another photo. */
  return (kind: 'photo' | 'layer', number: number, lines: readonly string[]) => {
    const query = new URLSearchParams(lines.map(line => ['line', line]))
    return `${origin}${PATH}/${kind}/${number}.svg?${query}`
  }
}

export type PhotoAddress = ReturnType<typeof registerPhotos>

function draw(number: number, lines: readonly string[], isLayer: boolean) {
  const width = 640
  const height = [420, 560, 800][number % 3] ?? 420
  const ground = grounds[number % grounds.length]
  const step = 76
  // Centres the block of lines: three lines in a height of 560 start at (560 - 2 * 76) / 2 = 204
  // and go on at 280 and 356.
  const first = (height - (lines.length - 1) * step) / 2
  const texts = lines.map((line, place) => {
    const y = first + place * step
    // Longer lines get smaller type: up to 28 characters stay at 40, while 50 characters give 900
    // / 50 + 8 = 26.
    const size = Math.min(40, 900 / Math.max(line.length, 12) + 8)
    const patch = `<rect x="70" y="${y - 32}" width="500" height="60" rx="6" fill="${ground}"/>`
    const text = `<text x="320" y="${y}" font-size="${size}" dominant-baseline="middle">${escaped(line)}</text>`
    return (isLayer ? patch : '') + text
  })
  const wall = `<rect width="100%" height="100%" fill="#d9d2c5"/><circle cx="560" cy="70" r="180" fill="#f3ead8"/><rect x="40" y="50" width="560" height="${height - 100}" rx="18" fill="${ground}"/>`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${isLayer ? '' : wall}<g fill="#fff" font-family="sans-serif" text-anchor="middle">${texts.join('')}</g></svg>`
}
