/** Has one region of the screen translated for an overlay; every failure is an answer. */
import type { WebContents } from 'electron'
import type { ScreenshotTranslateRequest, ScreenshotTranslateResult } from '../bridge/contract'
import { bytesOf } from './image'
import { ScreenshotWsClient, ServiceError } from './screenshot-ws-client'

/** By the number that the overlay gave to its request. */
const activeClients = new Map<string, ScreenshotWsClient>()

export async function translateImage(
  { requestId, imageDataUrl, sourceLang, targetLang, auth, wsUrl }: ScreenshotTranslateRequest,
  sender: WebContents,
): Promise<ScreenshotTranslateResult> {
  const image = bytesOf(imageDataUrl)
  if (!image) return { ok: false, error: '无效的图片数据' }
  const client = new ScreenshotWsClient(image, { wsUrl, auth, sourceLang, targetLang })
  const abort = () => client.abort()
  activeClients.set(requestId, client)
  // Nobody waits for the answer any more.
  sender.once('destroyed', abort)
  try {
    const { translatedImage, originalText, translatedText } = await client.translate()
    const data = Buffer.from(translatedImage).toString('base64')
    return {
      ok: true,
      translatedImage: `data:image/jpeg;base64,${data}`,
      originalText,
      translatedText,
    }
  } catch (error) {
    const { name, message } = error as Error
    if (name === 'AbortError') return { ok: false, aborted: true, error: 'AbortError' }
    const code = error instanceof ServiceError ? { code: error.code } : {}
    return { ok: false, ...code, error: message || '翻译失败' }
  } finally {
    sender.off('destroyed', abort)
    if (activeClients.get(requestId) === client) activeClients.delete(requestId)
  }
}

export function cancelTranslate(requestId: string) {
  activeClients.get(requestId)?.abort()
}
