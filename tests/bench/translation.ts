/*
 * Measures how long a translation's first words need from the service into the page. The service
 * notes when it sent its first frame, the page notes when text appeared, and the difference is the
 * result. The bare page replays the envelope of the latest request over its own socket to the same
 * service. The application must therefore have translated once before the bare side runs.
 */
import type { Page } from 'playwright-core'
import { startService } from '../../service/server'
import { speechCloudPaths } from '../../service/speech-cloud/steering'
import { launch } from '../app'
import { type Figure, median } from './figure'
import { blank } from './shell'

const TEXT = '今天天气很好。'

/** When the page has the first translated character, in milliseconds since 1970. */
async function translateInPage(page: Page) {
  const source = page.getByRole('textbox')
  await source.fill('')
  // Not awaited yet: the observer has to be in place before the text is filled in, or the first
  // change could be missed.
  const shown = page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const output = document.querySelector('[aria-live=polite]')!
        const observer = new MutationObserver(() => {
          // Clearing the old translation is a change too, and must not count as the first words.
          if (!output.textContent) return
          observer.disconnect()
          resolve(performance.timeOrigin + performance.now())
        })
        observer.observe(output, { characterData: true, childList: true, subtree: true })
      }),
  )
  await source.fill(TEXT)
  const time = await shown
  // The rest of the answer has to be in before the next round clears the text.
  await page.getByRole('progressbar').waitFor({ state: 'hidden' })
  return time
}

/** The same in a page that does nothing but ask and show. */
const translateBare = (page: Page, asked: { address: string; request: string }) =>
  page.evaluate(
    ({ address, request }) =>
      new Promise<number>(resolve => {
        const socket = new WebSocket(address)
        socket.binaryType = 'arraybuffer'
        socket.onopen = () => socket.send(request)
        socket.onmessage = ({ data }) => {
          // Only the first message counts, though more may follow before the socket is closed.
          socket.onmessage = null
          // A message starts with the header's length in four bytes, highest first. With 00 00 00
          // 20 the header is 32 bytes long and takes up bytes 4 to 35.
          const length = new DataView(data).getUint32(0)
          const header = JSON.parse(new TextDecoder().decode(new Uint8Array(data, 4, length)))
          document.querySelector('p')!.textContent = header.r
          resolve(performance.timeOrigin + performance.now())
          socket.close()
        }
      }),
    asked,
  )

export const firstWord: Figure = {
  name: "a translation's first words from the service into the page, against a page that only shows them",
  aim: { longer: 8 },
  rounds: 11,
  summary: median,
  async prepare() {
    const service = await startService({ port: 0 })
    const [app, bare] = [await launch({ service }), await launch({ ...blank, service })]
    const [ourPage, barePage] = [await app.window('main'), await bare.window('blank')]
    const asked = () => service.control.speechCloud.requests('textTrans').at(-1)!
    const address = service.origin.replace('https', 'wss') + speechCloudPaths.textTrans
    // No dialog that asks signed-out users to sign in after a few translations.
    await ourPage.evaluate(() =>
      localStorage.setItem('translate_login_dismissed_date', new Date().toISOString().slice(0, 10)),
    )
    const ours = async () => {
      // The translation is awaited first, so `asked()` finds the request it has just made and not
      // that of the round before.
      return (await translateInPage(ourPage)) - asked().firstFrameAt!
    }
    // Warms up the page and leaves the request that `bare` needs for its envelope.
    await ours()
    return {
      ours,
      async bare() {
        const request = JSON.stringify(asked().envelope)
        return (await translateBare(barePage, { address, request })) - asked().firstFrameAt!
      },
      end: async () => {
        // The programs go first, as they still hold connections to the service.
        await Promise.all([app.close(), bare.close()])
        await service.close()
      },
    }
  },
}
