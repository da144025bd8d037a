// Makes the icon font in src/assets/iconfont from glyphs.json, which names the drawing of each glyph:
// one of the Tabler set's ("outline/…", "filled/…") or one of ours in drawings/ ("own/…").
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import { deflateSync } from 'node:zlib'
import { Font, woff2 } from 'fonteditor-core'
import initPathKit from 'pathkit-wasm'

const folder = fileURLToPath(new URL('../src/assets/iconfont/', import.meta.url))
const tabler = fileURLToPath(new URL('../node_modules/@tabler/icons/icons/', import.meta.url))

const EM = 1024
const DESCENT = 128
/** The drawings keep about one unit free on each side of their 24; the font gives that room to the glyph. */
const MARGIN = 1
/**
 * 1024 / 22, about 46.5 font units for one unit of a drawing.
 */
const SCALE = EM / (24 - 2 * MARGIN)
const STROKE_WIDTH = 1.75

const pathKit = await initPathKit({
  wasmBinary: readFileSync(createRequire(import.meta.url).resolve('pathkit-wasm/bin/pathkit.wasm')),
})

/** One filled shape of all paths of a drawing, with the strokes turned into outlines. */
function outline(svg) {
  const outlined = pathKit.NewPath()
  const root = svg.match(/<svg[^>]*>/)[0]
  // What the root element sets holds for each path that has no attribute of its own.
  const strokedByDefault = /\sstroke="currentColor"/.test(root)
  const filledByDefault = /\sfill="currentColor"/.test(root)

  for (const [tag] of svg.matchAll(/<path[^>]*>/g)) {
    // The space before the name keeps `d` from matching the end of `id`.
    const attribute = name => tag.match(new RegExp(`\\s${name}="([^"]*)"`))?.[1]
    const fill = attribute('fill') ? attribute('fill') !== 'none' : filledByDefault
    const stroke = attribute('stroke') ? attribute('stroke') !== 'none' : strokedByDefault
    const path = pathKit.FromSVGString(attribute('d'))

    if (fill) outlined.op(path, pathKit.PathOp.UNION)
    if (stroke) {
      // A glyph is only ever filled, so a line has to become the shape of its ink, 1.75 units or
      // about 81 font units wide.
      const line = path.copy().stroke({
        width: STROKE_WIDTH,
        join: pathKit.StrokeJoin.ROUND,
        cap: pathKit.StrokeCap.ROUND,
      })
      outlined.op(line, pathKit.PathOp.UNION)
    }
  }
  // A matrix of three rows. SVG counts y downwards and fonts upwards, hence the negative scale: y
  // = 1 lands on the ascent, 896, and y = 23 on the descent, -128, while x from 1 to 23 becomes 0
  // to 1024.
  const toFontUnits = [SCALE, 0, -MARGIN * SCALE, 0, -SCALE, EM - DESCENT + MARGIN * SCALE, 0, 0, 1]
  return outlined
    .simplify()
    .transform(...toFontUnits)
    .toSVGString()
}

/**
 * The shoelace formula. With y upwards a clockwise contour is negative: (0,0), (1,0), (1,1), (0,1)
 * runs the other way and gives 1.
 */
const signedArea = contour =>
  contour.reduce((sum, p, i) => {
    const next = contour[(i + 1) % contour.length]
    return sum + (p.x * next.y - next.x * p.y) / 2
  }, 0)

function contains(contour, { x, y }) {
  let inside = false
  for (let i = 0, j = contour.length - 1; i < contour.length; j = i++) {
    const a = contour[i]
    const b = contour[j]
    // Counts the edges that a ray to the right crosses; an odd number means inside. A level edge
    // has both ends on the same side, so it is skipped before the division by zero.
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside
  }
  return inside
}

/** Fonts tell holes from ink by direction: ink runs clockwise, holes the other way. */
function directContours(contours) {
  for (const contour of contours) {
    // The number of contours around this one: 0 is ink, 1 a hole in it, 2 ink within the hole. One
    // point is enough to test, as the simplified contours don't cross.
    const depth = contours.filter(other => other !== contour && contains(other, contour[0])).length
    // Reverses in place, so the font's own data changes.
    if (signedArea(contour) < 0 !== (depth % 2 === 0)) contour.reverse()
  }
}

function drawing(source) {
  const file = source.startsWith('own/')
    ? `${folder}drawings/${source.slice(4)}.svg`
    : `${tabler}${source}.svg`
  return readFileSync(file, 'utf8')
}

/**
 * Codes follow the order in glyphs.json, from e600. An entry put in the middle shifts all codes
 * after it, so font and stylesheet have to come from the same run.
 */
const glyphs = Object.entries(JSON.parse(readFileSync(`${folder}glyphs.json`, 'utf8'))).map(
  ([name, source], index) => ({
    name,
    code: (0xe600 + index).toString(16),
    path: outline(drawing(source)),
  }),
)

const svgFont = `<svg xmlns="http://www.w3.org/2000/svg"><defs><font id="iconfont" horiz-adv-x="${EM}">
<font-face font-family="iconfont" units-per-em="${EM}" ascent="${EM - DESCENT}" descent="${-DESCENT}" />
<missing-glyph />
${glyphs.map(g => `<glyph glyph-name="${g.name}" unicode="&#x${g.code};" horiz-adv-x="${EM}" d="${g.path}" />`).join('\n')}
</font></defs></svg>`

// The woff2 writer is WebAssembly and must be loaded before `write` asks for it.
await woff2.init()
const font = Font.create(svgFont, { type: 'svg' })
/**
 * These are the font's own tables: what is changed here must be changed before the files are
 * written.
 */
const { head, hhea, name, glyf, 'OS/2': metrics } = font.get()
hhea.lineGap = metrics.sTypoLineGap = 0
// Ascent and descent add up to one em with no gap, whichever pair of metrics a system reads.
metrics.sTypoAscender = metrics.usWinAscent = EM - DESCENT
metrics.sTypoDescender = -DESCENT
// Counted downwards, so it is positive where `sTypoDescender` is negative.
metrics.usWinDescent = DESCENT
head.created = head.modified = Date.UTC(2025, 0) // the same drawings give the same files
for (const key of ['fontFamily', 'uniqueSubFamily', 'fullName', 'postScriptName'])
  name[key] = 'iconfont'
// A glyph without a drawing may have no contours.
for (const { contours } of glyf) directContours(contours ?? [])
const deflate = bytes => deflateSync(Uint8Array.from(bytes))
for (const type of ['ttf', 'woff', 'woff2']) {
  writeFileSync(
    `${folder}iconfont.${type}`,
    Buffer.from(font.write({ type, toBuffer: true, deflate })),
  )
}

writeFileSync(
  `${folder}iconfont.css`,
  `/* Written by scripts/icon-font.mjs. */
@font-face {
  font-family: "iconfont";
  src:
    url("iconfont.woff2") format("woff2"),
    url("iconfont.woff") format("woff"),
    url("iconfont.ttf") format("truetype");
}

.iconfont {
  font-family: "iconfont";
  font-size: 16px;
  font-style: normal;
  font-weight: 400;
  -webkit-font-smoothing: antialiased;
}

${glyphs.map(g => `.icon-${g.name}::before { content: "\\${g.code}"; }`).join('\n')}
`,
)
