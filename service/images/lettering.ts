import type { PNG } from 'pngjs'
import { type Glyph, glyphOf, UNITS } from './font'

const LINE_HEIGHT = 1.5
const SMALLEST = 10
const LARGEST = 32
/** The room around the text, as a part of its size. */
const MARGIN = 0.5
const COLOR = [29, 33, 41]
/** Each pixel is looked at in so many places, in both directions. */
const SAMPLES = 4
const CURVE_STEPS = 4

type Line = Glyph[]
type Point = [x: number, y: number]

/** Writes a text over a picture, as large as it fits. */
export async function drawText(picture: PNG, text: string) {
  const paragraphs = await Promise.all(text.split('\n').map(readGlyphs))
  const { size, lines } = fit(paragraphs, picture)
  for (const [place, line] of lines.entries()) {
    let x = size * MARGIN
    const baseline = size * (MARGIN + 1 + place * LINE_HEIGHT)
    for (const { advance, contours } of line) {
      const edges = contours.flatMap(contour => edgesOf(contour, size / UNITS, x, baseline))
      fill(picture, edges)
      x += (advance / UNITS) * size
    }
  }
}

async function readGlyphs(text: string): Promise<Line> {
  const glyphs = await Promise.all([...text].map(glyphOf))
  return glyphs.filter(glyph => glyph !== undefined)
}

function fit(paragraphs: Line[], { width, height }: PNG) {
  for (let size = LARGEST; ; size--) {
    const lines = paragraphs.flatMap(line => wrap(line, ((width - size) / size) * UNITS))
    const needed = size * (lines.length * LINE_HEIGHT + MARGIN)
    if (needed <= height || size === SMALLEST) return { size, lines }
  }
}

function wrap(glyphs: Line, width: number) {
  const lines: Line[] = [[]]
  let used = 0
  for (const glyph of glyphs) {
    if (used + glyph.advance > width && used > 0) {
      lines.push(isBreak(glyph) ? [] : cutWord(lines.at(-1)!))
      used = lines.at(-1)!.reduce((sum, { advance }) => sum + advance, 0)
    }
    lines.at(-1)!.push(glyph)
    used += glyph.advance
  }
  return lines
}

/** Lines end at spaces and around characters as wide as high, such as the Chinese ones. */
const isBreak = ({ advance, contours }: Glyph) => contours.length === 0 || advance > 0.9 * UNITS

/** Takes the word off a line's end, unless it is all of the line. */
function cutWord(line: Line) {
  const end = line.findLastIndex(isBreak)
  return end < 0 ? [] : line.splice(end + 1)
}

/** The outline in pixels, with its curves cut into short lines. */
function edgesOf(
  contour: Glyph['contours'][number],
  scale: number,
  left: number,
  baseline: number,
) {
  const points: Point[] = []
  const at = (index: number) => contour[(index + contour.length) % contour.length]!
  const place = ({ x, y }: { x: number; y: number }): Point => [
    left + x * scale,
    baseline - y * scale,
  ]
  const middle = ([ax, ay]: Point, [bx, by]: Point): Point => [(ax + bx) / 2, (ay + by) / 2]
  for (const [index, point] of contour.entries()) {
    const control = place(point)
    if (point.onCurve) {
      points.push(control)
      continue
    }
    const [before, after] = [at(index - 1), at(index + 1)]
    const start = before.onCurve ? place(before) : middle(place(before), control)
    const end = after.onCurve ? place(after) : middle(control, place(after))
    for (let step = 1; step <= CURVE_STEPS; step++) {
      const t = step / CURVE_STEPS
      const along = (axis: 0 | 1) =>
        (1 - t) ** 2 * start[axis] + 2 * t * (1 - t) * control[axis] + t ** 2 * end[axis]
      points.push([along(0), along(1)])
    }
  }
  return points.map((point, index): [Point, Point] => [point, points[(index + 1) % points.length]!])
}

function fill(picture: PNG, edges: [Point, Point][]) {
  const ys = edges.map(([[, y]]) => y)
  const last = Math.min(picture.height - 1, Math.ceil(Math.max(...ys)))
  for (let y = Math.max(0, Math.floor(Math.min(...ys))); y <= last; y++) {
    const coverage = new Map<number, number>()
    for (let sample = 0; sample < SAMPLES; sample++) {
      for (const [from, to] of spansAt(edges, y + (sample + 0.5) / SAMPLES)) {
        for (let part = Math.round(from * SAMPLES); part < Math.round(to * SAMPLES); part++) {
          const x = Math.floor(part / SAMPLES)
          coverage.set(x, (coverage.get(x) ?? 0) + 1 / SAMPLES ** 2)
        }
      }
    }
    for (const [x, share] of coverage) if (x >= 0 && x < picture.width) blend(picture, x, y, share)
  }
}

/** What lies inside the outlines on one height: wherever they have turned around more than not at all. */
function spansAt(edges: [Point, Point][], y: number) {
  const crossings = edges
    .filter(([[, start], [, end]]) => start <= y !== end <= y)
    .map(([[x1, y1], [x2, y2]]) => ({
      x: x1 + ((y - y1) / (y2 - y1)) * (x2 - x1),
      turn: y2 > y1 ? 1 : -1,
    }))
    .sort((a, b) => a.x - b.x)
  const spans: [from: number, to: number][] = []
  let turns = 0
  for (const [index, { x, turn }] of crossings.entries()) {
    turns += turn
    const next = crossings[index + 1]
    if (turns !== 0 && next) spans.push([x, next.x])
  }
  return spans
}

function blend({ data, width }: PNG, x: number, y: number, share: number) {
  const start = (y * width + x) * 4
  for (const [channel, color] of COLOR.entries()) {
    const before = data[start + channel]!
    data[start + channel] = Math.round(before + (color - before) * share)
  }
}
