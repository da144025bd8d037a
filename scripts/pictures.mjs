// Draws the pictures that must be bitmaps from the SVG drawings in src/assets/pictures.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import gifenc from 'gifenc'
import { chromium } from 'playwright-core'

/**
 * Resolves against the script's own place, so the files land in the same folders whatever
 * directory it is started from.
 */
const at = path => fileURLToPath(new URL(`../${path}`, import.meta.url))
const pictures = 'src/assets/pictures'
const read = name => readFileSync(at(`${pictures}/${name}.svg`), 'utf8')

function write(path, bytes) {
  mkdirSync(dirname(at(path)), { recursive: true })
  writeFileSync(at(path), bytes)
}

/**
 * Chromium will not start as root with its sandbox on. On Windows there is no getuid, so the
 * optional call gives undefined and no switch is added.
 */
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
})
const page = await browser.newPage()

/** The drawing as a PNG of the given width. */
async function png(svg, width) {
  // The viewBox has to start at "0 0", or the match is null and the destructuring throws. A
  // drawing of 32 by 40 at width 256 becomes 256 by 320.
  const [, w, h] = svg.match(/viewBox="0 0 (\S+) (\S+)"/)
  const height = Math.round((width * h) / w)
  await page.setViewportSize({ width, height })
  // Only the first width and height pair changes, and only if the two stand side by side in this
  // order. The viewBox then scales the drawing to the new size.
  const sized = svg.replace(/width="\S+" height="\S+"/, `width="${width}" height="${height}"`)
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${sized}`)
  return page.screenshot({ omitBackground: true })
}

for (const name of ['TypeWord', 'TypeExcel', 'TypePpt', 'TypePdf', 'TypeZip']) {
  write(`${pictures}/${name}.png`, await png(read(`drawings/${name}`), 256))
}
for (const name of ['emptyImage', 'errorImage']) {
  write(`${pictures}/${name}.png`, await png(read(`drawings/${name}`), 480))
}

/**
 * The translation is in the reader's own language, so the two locales use the same two drawings
 * the other way round.
 */
const samplePages = {
  'zh-cn': { 'dual-src': 'page-english', 'dual-target': 'page-chinese' },
  'en-us': { 'dual-src': 'page-chinese', 'dual-target': 'page-english' },
}
const logo = read('drawings/logo')
for (const [locale, pages] of Object.entries(samplePages)) {
  write(`src/assets/locales/${locale}/common/logo.png`, await png(logo, 256))
  for (const [name, drawing] of Object.entries(pages)) {
    const picture = await png(read(`drawings/${drawing}`), 480)
    write(`src/assets/locales/${locale}/doc-translate/${name}.png`, picture)
  }
}

const menuBarLogo = read('drawings/logo-menu-bar')
write('resources/logo.png', await png(menuBarLogo, 18))
write('resources/logo@2x.png', await png(menuBarLogo, 36))
write('resources/icon.icns', await macIcon(logo))

for (const file of readdirSync(at(`${pictures}/menu`))) {
  // Takes ".svg" off, so the folder may hold nothing but drawings with that ending.
  const name = file.slice(0, -4)
  const drawing = read(`menu/${name}`)
  // Recolours the first hexadecimal stroke and no later one, so a menu drawing should set its
  // colour once.
  const inColour = colour => drawing.replace(/stroke="#\w+"/, `stroke="${colour}"`)
  write(`resources/icons/${name}.png`, await png(inColour('#000'), 32))
  write(`resources/icons/${name}-light.png`, await png(inColour('#fff'), 32))
}

write(`${pictures}/AudioPlaying.gif`, playingBars())
await browser.close()

/** Apple's icon file: a head, then each size's type, length and PNG. */
async function macIcon(svg) {
  const parts = []
  for (const [type, width] of Object.entries({ ic07: 128, ic08: 256, ic09: 512 })) {
    const picture = await png(svg, width)
    parts.push(block(type, picture))
  }
  return block('icns', Buffer.concat(parts))
}

function block(type, content) {
  const head = Buffer.alloc(8)
  head.write(type, 'ascii')
  // The length counts the eight bytes of the head too: a PNG of 100 bytes is entered as 108. The
  // same holds for the outer "icns" block.
  head.writeUInt32BE(content.length + 8, 4)
  return Buffer.concat([head, content])
}

/** Four bars that swell in turn, at four times the size they are shown at. */
function playingBars() {
  const size = 64
  const frames = 16
  const barWidth = 8
  const gif = gifenc.GIFEncoder()
  for (let frame = 0; frame < frames; frame++) {
    const pixels = new Uint8Array(size * size)
    for (let bar = 0; bar < 4; bar++) {
      // Each bar runs five frames ahead of the one before it. Frame 16 would equal frame 0, so the
      // loop closes without a jump.
      const swing = Math.sin((2 * Math.PI * (frame + bar * 5)) / frames)
      // Half the straight part of a bar, from 5 to 23 pixels. With the round end of 4 it reaches
      // 27 at most, inside the 32 between middle and edge.
      const half = 14 + 9 * swing
      const middle = 8 + bar * 16
      for (let y = 0; y < size; y++) {
        for (let x = middle - barWidth / 2; x < middle + barWidth / 2; x++) {
          // Zero beside the straight part and growing past its end, so the distance test below
          // draws round caps. The 0.5 measures from the centre of a pixel.
          const beyond = Math.max(0, Math.abs(y + 0.5 - size / 2) - half)
          if (Math.hypot(x + 0.5 - middle, beyond) <= barWidth / 2) pixels[y * size + x] = 1
        }
      }
    }
    // The pixels are palette indexes, and index 0 is the transparent one. Disposal 2 clears each
    // frame before the next, or a tall bar would show through behind a shorter one.
    gif.writeFrame(pixels, size, size, {
      palette: [
        [255, 255, 255],
        [0, 120, 255],
      ],
      transparent: true,
      delay: 60,
      dispose: 2,
    })
  }
  gif.finish()
  return gif.bytes()
}
