// Makes the introduction to instant answers and the sound of its audio test. Needs ffmpeg.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'

const out = name => fileURLToPath(new URL(`../src/assets/instant-answer/${name}`, import.meta.url))
const scratch = mkdtempSync(join(tmpdir(), 'media-'))
/**
 * Overwrites existing files and prints errors only. A failed run throws and ends the script.
 */
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-y', '-v', 'error', ...args])

const RATE = 15
const SECONDS = 9

/** A question is heard and written down; an answer grows beside it. */
function drawing(time) {
  // Progress from 0 to 1, fast at first and then slowing: halfway through the time it is 1 - 0.5³
  // = 0.875. Before the start it stays 0, after the end 1.
  const ease = (start, length) => {
    const t = Math.min(1, Math.max(0, (time - start) / length))
    return 1 - (1 - t) ** 3
  }
  // Fades in over the first 0.5 s and out from 8.4 s on, so that the end meets the beginning when
  // the film repeats.
  const fade = Math.min(ease(0, 0.5), 1 - ease(SECONDS - 0.6, 0.6))
  const isHeard = time > 0.4 && time < 3.4
  const bars = Array.from({ length: 17 }, (_, n) => {
    // A product of two sines stays within 0 and 1, so bars are 8 to 54 high; the share of `n`
    // makes neighbours differ.
    const swing = isHeard
      ? Math.abs(Math.sin(time * 7 + n * 1.3) * Math.sin(n * 0.7 + time * 3))
      : 0
    const height = 8 + 46 * swing
    return `<rect x="${78 + n * 15}" y="${122 - height / 2}" width="7" height="${height}" rx="3.5" fill="#0078ff"/>`
  }).join('')
  // The line grows to the right. Its round ends would show as a dot even at nearly no length, so
  // it stays invisible until its start.
  const line = (x, y, width, start, length, colour, stroke = 10) =>
    `<path d="M${x} ${y}h${Math.max(0.01, width * ease(start, length))}" stroke="${colour}" stroke-width="${stroke}" stroke-linecap="round" opacity="${time > start ? 1 : 0}"/>`
  const question = ease(0.7, 0.5)
  const answer = ease(3.5, 0.5)
  const points = [0, 1, 2]
    .map(n => {
      // The points start at 4.6, 5.55 and 6.5 s; the last line is complete at 7.35 s, ahead of the
      // fade.
      const start = 4.6 + n * 0.95
      const y = 214 + n * 74
      return `<circle cx="536" cy="${y}" r="${12 * ease(start, 0.3)}" fill="#0078ff"/>
        ${line(566, y - 8, 250 - n * 30, start + 0.1, 0.5, '#4e5969')}
        ${line(566, y + 16, 170 + n * 30, start + 0.45, 0.4, '#c3cedb')}`
    })
    .join('')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540" fill="none">
    <rect width="960" height="540" fill="#eaf3ff"/>
    <circle cx="860" cy="70" r="190" fill="#dcebff"/><circle cx="80" cy="520" r="150" fill="#dcebff"/>
    <g opacity="${fade}">
      <rect x="50" y="72" width="300" height="100" rx="24" fill="#fff"/>${bars}
      <g transform="translate(0 ${(1 - question) * 24})" opacity="${question}">
        <rect x="50" y="206" width="370" height="196" rx="24" fill="#fff"/>
        <path d="M90 396h46l-34 34z" fill="#fff"/>
        <text x="82" y="276" font-family="sans-serif" font-size="52" font-weight="700" fill="#ff8f1f">?</text>
        ${line(134, 258, 236, 1, 1, '#4e5969', 12)}${line(90, 310, 280, 1.9, 0.9, '#4e5969', 12)}${line(90, 352, 150, 2.7, 0.6, '#4e5969', 12)}
      </g>
      <g transform="translate(${(1 - answer) * 40} 0)" opacity="${answer}">
        <rect x="480" y="72" width="430" height="396" rx="24" fill="#fff" stroke="#9cc8ff" stroke-width="3"/>
        <path d="M536 104c2 13 8 19 21 21-13 2-19 8-21 21-2-13-8-19-21-21 13-2 19-8 21-21z" fill="#0078ff"/>
        ${line(580, 125, 190, 3.9, 0.6, '#0078ff', 14)}${points}
      </g>
    </g></svg>`
}

/**
 * Chromium refuses to run as root with its sandbox on.
 */
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
})
const page = await browser.newPage({ viewport: { width: 960, height: 540 } })
// 135 frames, each drawn from its time alone, so the pace of the screenshots doesn't matter. Three
// digits match the `%03d` that ffmpeg reads.
for (let frame = 0; frame < RATE * SECONDS; frame++) {
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${drawing(frame / RATE)}`)
  await page.screenshot({ path: join(scratch, `${`${frame}`.padStart(3, '0')}.png`) })
}
await browser.close()
const frames = ['-framerate', `${RATE}`, '-i', join(scratch, '%03d.png')]
/**
 * For VP9 a bit rate of 0 lets `crf` alone decide the quality.
 */
const video = ['-c:v', 'libvpx-vp9', '-crf', '36', '-b:v', '0', '-pix_fmt', 'yuv420p']
ffmpeg(...frames, ...video, '-movflags', '+faststart', out('intro.mp4'))

/** A short tune of soft bells, which needs no language. */
const SAMPLE_RATE = 44_100
const notes = [523.25, 659.25, 783.99, 1046.5, 880, 783.99, 659.25, 783.99, 1046.5]
/**
 * Five seconds of 16-bit mono. The last of the nine notes begins at 8 × 0.42 = 3.36 s and has 1.64
 * s to fade.
 */
const samples = Buffer.alloc(SAMPLE_RATE * 2 * 5)
for (let n = 0; n < samples.length / 2; n++) {
  const time = n / SAMPLE_RATE
  let level = 0
  for (const [place, frequency] of notes.entries()) {
    const since = time - place * 0.42
    if (since < 0) continue
    const turn = 2 * Math.PI * frequency * since
    // The tone and two weaker overtones, at twice and three times its frequency.
    const tone = Math.sin(turn) + 0.35 * Math.sin(2 * turn) + 0.12 * Math.sin(3 * turn)
    // Full loudness is reached over 5 ms, since a sudden start would click; after a second about
    // 1.5 % is left. Earlier notes still ring under later ones.
    level += tone * Math.exp(-4.2 * since) * Math.min(1, since * 200)
  }
  // `tanh` bends the sum of overlapping notes into -1 to 1, so samples stay within 32,000, below
  // the 16-bit limit at which the write would throw.
  samples.writeInt16LE(Math.round(32_000 * Math.tanh(level * 0.42)), n * 2)
}
const raw = join(scratch, 'tune.raw')
writeFileSync(raw, samples)
/**
 * Raw samples have no header, so their format, rate and channel count must stand before `-i`.
 */
const sound = ['-f', 's16le', '-ar', `${SAMPLE_RATE}`, '-ac', '1', '-i', raw]
ffmpeg(...sound, '-c:a', 'libmp3lame', '-b:a', '64k', out('test-audio.mp3'))
rmSync(scratch, { recursive: true })
