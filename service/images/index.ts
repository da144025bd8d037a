import type { WebSocket } from 'ws'
import { asBuffer } from '../control'
import { glossSentences } from '../dictionary/gloss'
import type { Endpoints } from '../endpoints'
import type { Fields } from '../fields'
import { type Order, Orders, pause } from '../orders'
import { INVALID, Refusal, SUCCESS } from '../reply'
import { replyFrame, splitMessage } from '../speech-cloud/frame'
import { readPicture, translatedPicture } from './picture'
import { readRequest } from './request'

const PATH = '/image-translation'
const NO_TEXT = '020018'

/** What happens to a request instead of, or on top of, the usual answer. */
export interface ImageSteer extends Order {
  /** The text that the service finds in the picture; an empty one is no text. */
  text?: string
  /** Answers with this code alone. */
  code?: string
  /** Sends so many frames of the answer; 0 is silence. */
  frames?: number
  /** Cuts the connection after them. */
  drop?: boolean
  /** Answers with this picture. */
  picture?: Buffer
  /** Leaves the translated picture out. */
  withoutPicture?: boolean
  /** Begins with a message that is no frame. */
  garbled?: boolean
}

export interface TranslatedImage {
  source: string
  target: string
  /** As it arrived. */
  picture: Buffer
  /** How the request ended, once it has. */
  end?: 'complete' | 'cut'
}

/** The socket that reads a picture's text and answers it in another language, drawn on the picture. */
export function images(endpoints: Endpoints) {
  const orders = new Orders<typeof PATH, ImageSteer>()
  const requests: TranslatedImage[] = []
  endpoints.onReset(() => {
    orders.reset()
    requests.length = 0
  })

  endpoints.socket(PATH, socket => {
    let request: TranslatedImage | undefined
    let cid: unknown = ''
    const send = (header: Fields, payload?: Buffer) => {
      if (socket.readyState !== socket.OPEN) return
      socket.send(replyFrame({ cid, c: SUCCESS, d: 'success', s: 'image-1', ...header }, payload))
    }

    async function take(message: Buffer, isBinary: boolean) {
      if (!isBinary) throw new Refusal(INVALID, 'Frames are binary messages')
      const { header, payload } = splitMessage(message)
      cid = header.cid
      if (header.type === 'close') {
        if (request) request.end = 'complete'
        return send({ t: 'ctr' })
      }
      const { source, target } = readRequest(header, endpoints.accounts)
      request = { source, target, picture: payload }
      requests.push(request)
      await answer(socket, send, request, orders.take(PATH))
    }

    socket.on('message', (data, isBinary) => {
      take(asBuffer(data), isBinary).catch(error => {
        if (!(error instanceof Refusal)) {
          endpoints.log(`${PATH} failed: ${error.stack}`)
          return socket.terminate()
        }
        endpoints.log(`Refused ${PATH}: ${error.message}`)
        send({ t: 'ctr', c: error.code, d: error.message })
      })
    })
    socket.on('close', () => {
      if (request) request.end ??= 'cut'
    })
  })

  return {
    address: endpoints.origin.replace('https', 'wss') + PATH,
    /** Steers the next picture. */
    reply: (steer: ImageSteer) => orders.next(PATH, steer),
    /** Keeps the next answer back until the test lets it go. */
    hold: () => orders.hold(PATH),
    /** The pictures that arrived since the last reset, oldest first. */
    requests: (): readonly TranslatedImage[] => requests,
  }
}

async function answer(
  socket: WebSocket,
  send: (header: Fields, payload?: Buffer) => void,
  { source, target, picture }: TranslatedImage,
  steer: ImageSteer,
) {
  const original = readPicture(picture)
  await pause(steer.late)
  if (steer.garbled) socket.send(Buffer.from([0, 0, 9]))
  if (steer.code) throw new Refusal(steer.code, '')
  const text = steer.text ?? `A picture of ${original.width} × ${original.height} pixels`
  if (!text) throw new Refusal(NO_TEXT, 'No text was found')

  const lines = text.split('\n')
  const language = source === 'lang-Auto' ? 'en-US' : source
  const translations = await Promise.all(
    lines.map(async line => (await glossSentences(line, language, target)).join('')),
  )
  const translated = await translatedPicture(original, translations.join('\n'))
  const frames: [header: Fields, payload?: Buffer][] = [
    [{ t: 'ctr' }],
    [{ t: 'ocr', r: text }],
    ...translations.map((r): [Fields] => [{ t: 'its', r }]),
    [{ t: 'ocrld' }, steer.withoutPicture ? undefined : (steer.picture ?? translated)],
  ]
  for (const frame of frames.slice(0, steer.frames)) send(...frame)
  if (steer.drop) socket.terminate()
}
