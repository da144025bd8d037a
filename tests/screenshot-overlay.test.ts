/** A region of the screen translated in place, as its user meets it. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { PNG } from 'pngjs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { DesktopBridge, Rectangle } from '../src/shell/bridge/contract'
import { type App, launch } from './app'
import { minimize, signIn } from './page-stores'
import { until } from './until'

declare const desktopBridge: DesktopBridge

let app: App
let main: Page

/**
 * The one display of most tests. It begins at 0, 0, so a position in an overlay's page is the same
 * position on the screen.
 */
const whole = { x: 0, y: 0, width: 1600, height: 900 }

// One app serves all the tests here, so each test must leave nothing but the main window behind,
// and counts of requests go on from test to test.
beforeAll(async () => {
  app = await launch()
  main = await app.window('main')
  await signIn(app, main, '13800000013')
})
afterAll(() => app.close())

// Tests change the number and scale of the displays, so each one starts from a single plain
// display again.
beforeEach(() => app.shell.displays([{ id: 1, bounds: whole, scaleFactor: 1 }]))
afterEach(async () => {
  await main.evaluate(() => {
    desktopBridge.screenshot.close()
    desktopBridge.pin.closeAll()
  })
  // Windows go some time after they are told to. Without this wait the next test could pick up an
  // overlay or a pin of this one.
  await until(() => expect(app.windows()).toEqual([main]))
})

const pagesOf = (name: string) => app.windows().filter(page => page.url().includes(`/${name}.html`))
/**
 * Matches any part of the address and takes the first window that fits, so the text given has to
 * be specific enough.
 */
const stateOf = async (address: string) =>
  (await app.shell.windows()).find(({ url }) => url.includes(address))
/**
 * Pins share one page and differ in the query of their address, so the query is what finds the
 * right window.
 */
const boundsOf = async (page: Page) => (await stateOf(new URL(page.url()).search))?.bounds
const requests = () => app.service.images.requests()

/** Pins a picture whose red is the column and whose green is the row, so that each pixel can be told. */
function pinPicture(bounds: Rectangle) {
  // The function runs in the page and sees nothing of this scope, which is why the bounds are
  // passed in although the name is the same.
  return main.evaluate(async bounds => {
    const { width, height } = bounds
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')!
    const picture = context.createImageData(width, height)
    for (let index = 0; index < width * height; index++) {
      // With a width of 250, index 12580 is column 80 of row 50 and gets the colour 80, 50, 128. A
      // colour value ends at 255, so pixels stay distinct up to 256 columns and rows.
      picture.data.set([index % width, Math.floor(index / width), 128, 255], index * 4)
    }
    context.putImageData(picture, 0, 0)
    const reader = new FileReader()
    reader.readAsDataURL(await canvas.convertToBlob())
    // The handler is set after the reading has begun, which is early enough: the load event can't
    // fire before this code yields.
    await new Promise(resolve => {
      reader.onload = resolve
    })
    const image = reader.result as string
    const originalSize = { width, height }
    // The answer goes back to the test, which needs it to see a refused pin.
    return desktopBridge.pin.create({
      translatedImage: image,
      originalImage: image,
      showing: 'translated',
      bounds,
      originalSize,
    })
  }, bounds)
}

/** A real click gives the main window the focus too, which a pin may have taken. */
async function startCapture() {
  // The overlay of the capture before may take a moment to go.
  await until(() =>
    expect(app.windows().filter(page => page.url().includes('screenshot-overlay'))).toEqual([]),
  )
  await main.evaluate(() => desktopBridge.app.focusMainWindow())
  await until(async () => expect((await stateOf('main'))?.focused).toBe(true))
  await main.getByRole('button', { name: 'Screenshot translation' }).click()
  const overlay = await app.window('screenshot-overlay')
  // Callers drag at once, so the overlay counts as ready when the picture of the screen is in it.
  await overlay.locator('.background img').waitFor()
  return overlay
}

/** Without a compositor, what a closed window has covered stays empty until its page draws again. */
const redraw = (page: Page, turn: number) =>
  page.evaluate(
    turn =>
      new Promise(resolve => {
        // The width has to differ from the last turn's, or the style would not change and nothing
        // would be drawn. The outline is transparent, so the picture itself stays as it was.
        document.documentElement.style.outline = `${turn}px solid transparent`
        // The first callback runs before its frame is painted. By the second, that frame has been
        // produced.
        requestAnimationFrame(() => requestAnimationFrame(resolve))
      }),
    turn,
  )

/** What another program would get from the clipboard. */
async function paste() {
  // Not awaited yet: the promise settles only through the key press below, so waiting here would
  // never end.
  const pasted = main.evaluate(
    () =>
      new Promise<{ text: string; picture?: string }>(resolve =>
        document.addEventListener(
          'paste',
          ({ clipboardData }) => {
            const text = clipboardData?.getData('text') ?? ''
            const file = clipboardData?.files[0]
            // With no file on the clipboard the answer has text alone, and the picture stays
            // undefined.
            if (!file) return resolve({ text })
            const reader = new FileReader()
            reader.onload = () => resolve({ text, picture: reader.result as string })
            reader.readAsDataURL(file)
          },
          { once: true, capture: true },
        ),
      ),
  )
  await main.locator('textarea').first().press('Control+V')
  return pasted
}

async function drag({ mouse }: Page, from: [number, number], to: [number, number]) {
  await mouse.move(...from)
  await mouse.down()
  // Several moves on the way, as a hand would make, instead of one jump to the end.
  await mouse.move(...to, { steps: 3 })
  await mouse.up()
}

/** The pixels of a data URL's picture. */
const decode = (url = '') => PNG.sync.read(Buffer.from(url.split(',')[1] ?? '', 'base64')).data

const preview = (overlay: Page) => overlay.locator('.preview img')
const toolbar = (overlay: Page) => overlay.getByRole('toolbar')
/**
 * Four bytes make a pixel, row after row. In a picture 120 wide, the pixel at 50, 30 starts at (30
 * * 120 + 50) * 4 = 14600.
 */
const pixel = ({ data, width }: PNG, x: number, y: number) => {
  const start = (y * width + x) * 4
  return [...data.subarray(start, start + 4)]
}
/**
 * The picture's own pixels, whatever size the page shows it at. A bounding box gives the size on
 * the page instead.
 */
const naturalSize = (image: Locator) =>
  image.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight])

it('translates exactly what the selection shows, and gives everything back with Escape', async () => {
  await pinPicture({ x: 100, y: 100, width: 250, height: 200 })
  const pin = await app.window('pinned-image')
  await pin.locator('img').waitFor()

  // The second turn also proves that Escape left the app in a state from which a capture can start
  // again.
  for (const scaleFactor of [1, 2]) {
    await app.shell.displays([{ id: 1, bounds: whole, scaleFactor }])
    await redraw(pin, scaleFactor)
    const overlay = await startCapture()
    // Selects 120 by 80 units, well inside the pinned picture, which covers 120 to 370 across and
    // 120 to 320 down.
    await drag(overlay, [150, 160], [270, 240])
    await preview(overlay).waitFor()

    // The picture as the service received it with the latest request, not as the page shows it.
    const picture = PNG.sync.read(requests().at(-1)!.picture)
    expect([picture.width, picture.height]).toEqual([120 * scaleFactor, 80 * scaleFactor])
    // The picture begins 20 pixels within the pin's window.
    const [red = 0, green = 0] = pixel(picture, 50 * scaleFactor, 30 * scaleFactor)
    // The point 50, 30 of the selection is 200, 190 on the screen. Less the 120 where the picture
    // begins, that is column 80 and row 70. At scale 2 the pinned picture is enlarged and its
    // colours are blended, so a small distance is allowed.
    if (scaleFactor === 1) expect([red, green]).toEqual([80, 70])
    else expect(Math.hypot(red - 80, green - 70)).toBeLessThan(3)
    expect(await naturalSize(preview(overlay))).toEqual([picture.width, picture.height])
    // In page units the box stays 120 by 80 at both scales, while the picture in it has twice the
    // pixels each way at scale 2.
    expect(await preview(overlay).boundingBox()).toEqual({ x: 150, y: 160, width: 120, height: 80 })

    // The window may be gone before the key is up.
    await overlay.keyboard.press('Escape').catch(() => {})
    await until(() => expect(pagesOf('screenshot-overlay')).toEqual([]))
    await until(async () =>
      expect(await stateOf('main')).toMatchObject({ minimized: false, focused: true }),
    )
  }
})

it('shows only the latest of the regions that were chosen on one of two displays', async () => {
  const before = requests().length
  // Requests of earlier tests are still in the list, so indexes here count from the start of this
  // test.
  const asked = () => requests().slice(before)
  const left = { x: 0, y: 0, width: 800, height: 900 }
  await app.shell.displays([
    { id: 1, bounds: left, scaleFactor: 1 },
    { id: 2, bounds: { ...left, x: 800 }, scaleFactor: 1 },
  ])
  const window = { id: 7, title: 'Letter', processName: 'mail' }
  // On the second display, which begins at 800, this window spans 100 to 500 across and 200 to 500
  // down. The pointer at 300, 350 is inside it.
  const windows = [{ ...window, x: 900, y: 200, width: 400, height: 300 }]
  writeFileSync(join(app.standIns, 'windows.json'), JSON.stringify({ windows }))
  // startCapture hands back a single overlay. Here both have to be open before the one of display
  // 2 is picked by the end of its address.
  await main.getByRole('button', { name: 'Screenshot translation' }).click()
  await until(() => expect(pagesOf('screenshot-overlay')).toHaveLength(2))
  const overlay = pagesOf('screenshot-overlay').find(page => page.url().endsWith('=2'))!
  await overlay.locator('.background img').waitFor()

  // The first answer is held back so that its request is still open when the region changes.
  app.service.images.hold()
  await overlay.mouse.move(300, 350)
  await overlay.locator('.highlight').waitFor()
  await overlay.mouse.click(300, 350)
  await overlay.getByText('400 × 300').waitFor()
  await until(() => expect(asked()).toHaveLength(1))
  // Choosing a region on one display closes the overlay of the other.
  await until(() => expect(pagesOf('screenshot-overlay')).toEqual([overlay]))

  const release = app.service.images.hold()
  // Pulls the lower right corner of the region from 500, 500 to 400, 400, which leaves 300 by 200
  // of the 400 by 300.
  await drag(overlay, [500, 500], [400, 400])
  await overlay.getByText('300 × 200').waitFor()
  await until(() => expect(asked()).toHaveLength(2))
  await until(() => expect(asked()[0]!.end).toBe('cut'))
  // The end of the outdated request must not end the progress display of the one that replaced it.
  expect(await overlay.getByRole('progressbar').isVisible()).toBe(true)
  release()

  await preview(overlay).waitFor()
  expect(await naturalSize(preview(overlay))).toEqual([300, 200])
  // A request that was cut because the region changed is no error to tell the user about.
  expect(await overlay.locator('.el-message').count()).toBe(0)

  // A result that comes while the region is held waits until it is let go, and then fits no more.
  const releaseLate = app.service.images.hold()
  await overlay.getByRole('button', { name: 'Swap languages' }).click()
  await until(() => expect(asked()).toHaveLength(3))
  // The region now spans 100 to 400 and 200 to 400, so a press at 250, 300 takes hold of its
  // inside and moves it.
  await overlay.mouse.move(250, 300)
  await overlay.mouse.down()
  await overlay.mouse.move(300, 350, { steps: 3 })
  releaseLate()
  await until(() => expect(asked()[2]!.end).toBe('complete'))
  // The third answer has fully arrived, yet the region is still held, so it must not be shown.
  expect(await overlay.getByRole('progressbar').isVisible()).toBe(true)
  await overlay.mouse.up()
  // The region was let go over other pixels, which takes a fourth request.
  await until(() => expect(asked()).toHaveLength(4))
  await preview(overlay).waitFor()
  // The region began at 100, 200 and was moved by 50 each way.
  expect(await preview(overlay).boundingBox()).toMatchObject({ x: 150, y: 250 })
})

it('says what went wrong and keeps the region usable', async () => {
  // Whether the user belongs to an enterprise makes no difference here.
  const enterprise = '/business/v1/enterprise/info'
  const asked = () => app.service.requests(enterprise).length
  const before = asked()
  // Has to be set before the capture starts, since the request it applies to is made during the
  // capture.
  app.service.next(enterprise, { drop: 'before' })
  const overlay = await startCapture()
  await until(() => expect(asked()).toBeGreaterThan(before))

  app.service.images.reply({ text: '' })
  await drag(overlay, [100, 100], [400, 300])
  await overlay.getByText('No content detected').waitFor()
  // Exactly one message: the failed enterprise request has added none of its own.
  expect(await overlay.locator('.el-message').count()).toBe(1)
  expect(await preview(overlay).count()).toBe(0)

  app.service.images.reply({ code: '999999' })
  await toolbar(overlay).getByRole('button', { name: 'Swap languages' }).click()
  await overlay.getByText('Network error').waitFor()

  // No reply is prepared this time, so the same button brings a picture and shows that the region
  // outlived the error.
  await toolbar(overlay).getByRole('button', { name: 'Swap languages' }).click()
  await preview(overlay).waitFor()

  // The page can show it, but the shell can't turn it into what other programs paste.
  const gif = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  app.service.images.reply({ picture: Buffer.from(gif, 'base64') })
  await toolbar(overlay).getByRole('button', { name: 'Swap languages' }).click()
  // The page gets the bytes as they came, so their base64 form appears unchanged in the image's
  // address.
  await until(async () => expect(await preview(overlay).getAttribute('src')).toContain(gif))
  await toolbar(overlay).getByRole('button', { name: 'Copy Image' }).click()
  await overlay.getByText('Copy failed').waitFor()
  expect(await toolbar(overlay).isVisible()).toBe(true)

  // Answers the save dialog with a path in a folder that the test doesn't create, so that writing
  // the file fails.
  await app.shell.answer([join(app.userData, 'missing', 'picture.png')])
  await toolbar(overlay).getByRole('button', { name: 'Save Image' }).click()
  await overlay.getByText('Save failed, please try again later').waitFor()
  expect(await toolbar(overlay).isVisible()).toBe(true)
})

it('copies, saves and pins what is shown', async () => {
  const text = 'water\nfire'
  app.service.images.reply({ text })
  const overlay = await startCapture()
  await drag(overlay, [100, 100], [400, 300])
  await preview(overlay).waitFor()
  // Kept as the reference for the saved file and for the pin, since the overlay is gone by then.
  const shown = await preview(overlay).getAttribute('src')

  await overlay.getByRole('button', { name: 'Copy Text' }).click()
  await overlay.getByRole('menuitem', { name: 'Copy original and translation' }).click()
  await overlay.getByText('Copied').waitFor()

  const path = join(app.userData, 'picture.png')
  await app.shell.answer([path])
  await overlay.getByRole('button', { name: 'Save Image' }).click()
  // Compares pixels, as the two files may be encoded differently. Reading a file that isn't there
  // or is half written throws, and the wait tries again.
  await until(() =>
    expect(PNG.sync.read(readFileSync(path)).data.equals(decode(shown!))).toBe(true),
  )

  await overlay.getByRole('button', { name: 'Pin to the screen' }).click()
  const pin = await app.window('pinned-image')
  await until(() => expect(pagesOf('screenshot-overlay')).toEqual([]))
  // The original's two lines, an empty line, then at least one character of the translation.
  expect((await paste()).text).toMatch(/^water\nfire\n\n./)
  await until(async () => expect(await pin.locator('img').getAttribute('src')).toBe(shown))
  // The selection of 300 by 200 with a margin of 20 on each side.
  expect(await boundsOf(pin)).toEqual({ x: 100, y: 100, width: 340, height: 240 })

  await pin.mouse.move(100, 100)
  await pin.mouse.wheel(0, -40)
  await pin.getByText('Size: 110%').waitFor()
  // Only the picture grows: 300 * 1.1 + 40 = 370 and 200 * 1.1 + 40 = 260.
  await until(async () => expect(await boundsOf(pin)).toMatchObject({ width: 370, height: 260 }))
  await pin.mouse.down()
  // The pointer went down at 100, 100, so the pin moves by 60 and 30.
  await pin.mouse.move(160, 130)
  await pin.mouse.up()
  await until(async () => expect(await boundsOf(pin)).toMatchObject({ x: 160, y: 130 }))

  await pin.mouse.click(100, 100, { button: 'right' })
  const menu = await app.window('pinned-menu')
  const original = menu.getByRole('menuitemradio', { name: 'Show Original' })
  // The display's own pointer may take the test's away when the menu has just appeared.
  await until(async () => {
    // Moving off the entry first makes the hover enter it anew on every try. The short timeout
    // below leaves room for more tries.
    await menu.mouse.move(1, 1)
    await menu.getByRole('menuitem', { name: 'Show', exact: true }).hover()
    await original.waitFor({ timeout: 1000 })
  })
  await original.click()
  await until(async () => expect(await pin.locator('img').getAttribute('src')).not.toBe(shown))

  // The first menu must be gone, or the lookup below could return it instead of the second.
  await until(() => expect(pagesOf('pinned-menu')).toEqual([]))
  await pin.mouse.click(100, 100, { button: 'right' })
  const again = await app.window('pinned-menu')
  await again.getByRole('menuitem', { name: 'Copy Image' }).waitFor()
  const { keyboard } = again
  // The same submenu, now by keyboard: Enter opens it with the focus on its first choice, and one
  // step further down is the choice that brings the translation back.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter']) await keyboard.press(key)
  const chosen = again.locator(':focus')
  await until(async () => expect(await chosen.innerText()).toBe('Show Original'))
  await keyboard.press('ArrowDown')
  // The window may be gone before the key is up.
  await keyboard.press('Enter').catch(() => {})
  await until(async () => expect(await pin.locator('img').getAttribute('src')).toBe(shown))
})

it('offers no more than ten pins at a time', async () => {
  for (let count = 1; count <= 10; count++) {
    await pinPicture({ x: count * 50, y: 400, width: 100, height: 100 })
  }
  const eleventh = await pinPicture({ x: 50, y: 600, width: 100, height: 100 })
  // The refusal comes back as a value and doesn't throw, so the page can react to it.
  expect(eleventh).toEqual({ ok: false, reason: 'limit-reached' })
  const overlay = await startCapture()
  await drag(overlay, [100, 100], [400, 300])
  const button = overlay.getByRole('button', { name: 'Pin to the screen' })
  await button.waitFor()
  expect(await button.isDisabled()).toBe(true)
  // The window may be gone before the button is up.
  await pagesOf('pinned-image')[0]!
    .mouse.dblclick(70, 70)
    .catch(() => {})
  // The overlay has been open all along, so it must learn of the closed pin while it is showing.
  await until(async () => expect(await button.isEnabled()).toBe(true))
  // Read before copying, because a successful copy closes the overlay.
  const shown = decode((await preview(overlay).getAttribute('src'))!)
  await overlay.getByRole('button', { name: 'Copy Image' }).click()
  await until(() => expect(pagesOf('screenshot-overlay')).toEqual([]))
  // Pastes again on each try until the clipboard holds the picture, and compares pixels because it
  // may have been encoded anew.
  await until(async () => expect(decode((await paste()).picture).equals(shown)).toBe(true))
})

it('asks for the login again after an overlay has found it expired', async () => {
  app.service.accounts.expire('13800000013')
  // Minimized first, so that the window's return below can only be the work of the expired login.
  minimize(main)
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: true }))
  // Started through the bridge, as the button is in the window that was just minimized.
  await main.evaluate(() => desktopBridge.screenshot.start())
  await main.getByText('Login information expired. Log in again.').waitFor()
  await until(async () => expect(await stateOf('main')).toMatchObject({ minimized: false }))
  await until(() => expect(pagesOf('screenshot-overlay')).toEqual([]))
  await main.getByRole('button', { name: 'Screenshot translation' }).click()
  await main.getByRole('dialog').waitFor()
  // This time the login dialog comes in place of a capture, so no overlay may open.
  expect(pagesOf('screenshot-overlay')).toEqual([])
})
