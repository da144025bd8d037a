import type { Page } from 'playwright-core'
import { startService } from '../../service/server'
import { speechCloudPaths } from '../../service/speech-cloud/steering'
import { launch } from '../app'
import { type Figure, median } from './figure'
import { blank } from './shell'

const TEXT = '今天天气很好。'

/** When the first translated character is on the screen, in milliseconds since 1970. */
async function translateInPage(page: Page) {
  const source = page.getByRole('textbox')
  await source.fill('')
  const shown = page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const output = document.querySelector('[aria-live=polite]')!
        const observer = new MutationObserver(() => {
          if (!output.textContent) return
          observer.disconnect()
          requestAnimationFrame(() =>
            setTimeout(() => resolve(performance.timeOrigin + performance.now())),
          )
        })
        observer.observe(output, { characterData: true, childList: true, subtree: true })
      }),
  )
  await source.fill(TEXT)
  const time = await shown
  await page.getByRole('progressbar').waitFor({ state: 'hidden' })
  return time
}

/** The same in a page that does nothing but ask and show. */
const translateBare = (page: Page, asked: { address: string; request: string }) =>
  page.evaluate(
    ({ address, request }) =>
      new Promise<number>(resolve => {
        // Both pages show that they are busy: one that rests would draw at once, not with the screen.
        const busy = document.body.animate([{ opacity: 0.9 }, { opacity: 1 }], {
          duration: 1000,
          iterations: Infinity,
        })
        const socket = new WebSocket(address)
        socket.binaryType = 'arraybuffer'
        socket.onopen = () => socket.send(request)
        socket.onmessage = ({ data }) => {
          socket.onmessage = null
          const length = new DataView(data).getUint32(0)
          const header = JSON.parse(new TextDecoder().decode(new Uint8Array(data, 4, length)))
          document.querySelector('p')!.textContent = header.r
          requestAnimationFrame(() =>
            setTimeout(() => {
              resolve(performance.timeOrigin + performance.now())
              busy.cancel()
              socket.close()
            }),
          )
        }
      }),
    asked,
  )

export const firstWord: Figure = {
  name: "a translation's first frame from the service to the screen, against a page that only shows it",
  aim: 1.3,
  // A frame of the screen takes as long as all that is measured here; many rounds make up for it.
  rounds: 151,
  summary: median,
  async prepare() {
    const service = await startService({ port: 0 })
    const [app, bare] = [await launch({ service }), await launch({ ...blank, service })]
    const [ourPage, barePage] = [await app.window('main'), await bare.window('blank')]
    const asked = () => service.control.speechCloud.requests('textTrans').at(-1)!
    /** The answer comes at any moment between two frames of the screen. */
    const answerAnytime = () =>
      service.control.speechCloud.reply('textTrans', { delay: Math.random() * 17 })
    const address = service.origin.replace('https', 'wss') + speechCloudPaths.textTrans
    // No dialog that asks signed-out users to sign in after a few translations.
    await ourPage.evaluate(() =>
      localStorage.setItem('translate_login_dismissed_date', new Date().toISOString().slice(0, 10)),
    )
    const ours = async () => {
      answerAnytime()
      return (await translateInPage(ourPage)) - asked().firstFrameAt!
    }
    await ours()
    return {
      ours,
      async bare() {
        answerAnytime()
        const request = JSON.stringify(asked().envelope)
        return (await translateBare(barePage, { address, request })) - asked().firstFrameAt!
      },
      end: async () => {
        await Promise.all([app.close(), bare.close()])
        await service.close()
      },
    }
  },
}
