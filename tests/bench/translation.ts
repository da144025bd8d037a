import type { Page } from 'playwright-core'
import { startService } from '../../service/server'
import { launch } from '../app'
import type { Figure } from './figure'
import { blank } from './shell'

const TEXT = '今天天气很好。'

interface Probe {
  address: string
  request: string
  firstFrame: number
}
declare const probe: Probe

/** Notes when the first frame of each translation reaches the page, and what was asked. */
function installProbe() {
  const Socket = globalThis.WebSocket
  const probe: Probe = { address: '', request: '', firstFrame: 0 }
  class ProbedSocket extends Socket {
    constructor(address: string | URL) {
      super(address)
      if (!String(address).includes('/text-translation')) return
      probe.address = String(address)
      this.addEventListener('message', () => {
        probe.firstFrame ||= performance.now()
      })
    }

    override send(data: string) {
      super.send(data)
      if (!this.url.includes('/text-translation')) return
      probe.request = data
      probe.firstFrame = 0
    }
  }
  Object.assign(globalThis, { WebSocket: ProbedSocket, probe })
}

/** Milliseconds from the first frame to its text on the screen. */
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
            setTimeout(() => resolve(performance.now() - probe.firstFrame)),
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

/** The same frames in a page that does nothing but show them. */
const translateBare = (page: Page, asked: Pick<Probe, 'address' | 'request'>) =>
  page.evaluate(
    ({ address, request }) =>
      new Promise<number>(resolve => {
        const socket = new WebSocket(address)
        socket.binaryType = 'arraybuffer'
        socket.onopen = () => socket.send(request)
        socket.onmessage = ({ data }) => {
          const firstFrame = performance.now()
          socket.onmessage = null
          const length = new DataView(data).getUint32(0)
          const header = JSON.parse(new TextDecoder().decode(new Uint8Array(data, 4, length)))
          document.querySelector('p')!.textContent = header.r
          requestAnimationFrame(() =>
            setTimeout(() => {
              socket.close()
              resolve(performance.now() - firstFrame)
            }),
          )
        }
      }),
    asked,
  )

export const firstWord: Figure = {
  name: 'first frame of a translation to its text on the screen, against a page that only shows it',
  aim: 1.3,
  rounds: 15,
  async prepare() {
    const service = await startService({ port: 0 })
    const [app, bare] = [await launch({ service }), await launch({ ...blank, service })]
    const [ourPage, barePage] = [await app.window('main'), await bare.window('blank')]
    await ourPage.evaluate(installProbe)
    // No dialog that asks signed-out users to sign in after a few translations.
    await ourPage.evaluate(() =>
      localStorage.setItem('translate_login_dismissed_date', new Date().toISOString().slice(0, 10)),
    )
    await translateInPage(ourPage)
    return {
      ours: () => translateInPage(ourPage),
      bare: async () =>
        translateBare(
          barePage,
          await ourPage.evaluate(() => ({ address: probe.address, request: probe.request })),
        ),
      end: async () => {
        await Promise.all([app.close(), bare.close()])
        await service.close()
      },
    }
  },
}
