import { aiPlatformConfig } from '@/common/speech-cloud-config'
import { desktopBridge } from '../../foundation/bridge'
import { storedLogin } from '../../foundation/login/stored-login'
import { buildAuth } from '../../foundation/speech-cloud/service-auth'
import type { Pair } from './languages'

export interface TranslatedImage {
  translatedImage: string
  originalText?: string
  translatedText?: string
}

export class ImageTranslationError extends Error {
  constructor(
    message: string,
    /** The service's own code, where the failure came from there. */
    readonly code?: string,
  ) {
    super(message)
  }
}

/** The overlay lives shorter than a login takes to be restored, so it takes the stored one. */
function buildScreenshotAuth() {
  const { userid, session } = storedLogin
  console.log('[buildScreenshotAuth] 构建认证信息（从 localStorage）', {
    hasUser: !!userid,
    hasSession: !!session,
    uid: userid,
    sessionLength: session?.length ?? 0,
  })
  return buildAuth({ userid, session })
}

const newRequestId = () => `st-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`

/** Has the text in a picture translated; an abort reaches the service too. */
export async function translateImage(
  imageDataUrl: string,
  { sourceLang, targetLang, signal }: Pair & { signal: AbortSignal },
): Promise<TranslatedImage> {
  if (!storedLogin.session) throw new ImageTranslationError('请先登录后再使用截图翻译功能')
  if (!desktopBridge) throw new ImageTranslationError('截图翻译接口不可用')
  const { screenshot } = desktopBridge
  const requestId = newRequestId()
  const cancel = () => screenshot.cancelTranslate(requestId)
  signal.addEventListener('abort', cancel, { once: true })
  try {
    const reply = await screenshot.translate({
      requestId,
      imageDataUrl,
      sourceLang,
      targetLang,
      auth: buildScreenshotAuth(),
      wsUrl: aiPlatformConfig.imgtrans,
    })
    if (!reply.ok) throw new ImageTranslationError(reply.error || '翻译失败', reply.code)
    const { translatedImage, originalText, translatedText } = reply
    return { translatedImage, originalText, translatedText }
  } finally {
    signal.removeEventListener('abort', cancel)
  }
}
