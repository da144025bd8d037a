import { buildEnv } from './build-env'

/** Where the speech and translation platform's services listen: sockets without a query, and the token request. */
export const aiPlatformConfig = {
  textTrans: `${buildEnv.WS_BASE_URL}/text-translation`,
  langDetect: `${buildEnv.WS_BASE_URL}/language-detection`,
  tts: `${buildEnv.WS_BASE_URL}/tts/tts`,
  aiAssist: `${buildEnv.WS_BASE_URL}/ai-assist`,
  isttrans: `${buildEnv.WS_BASE_URL}/interpretation`,
  imgtrans: `${buildEnv.WS_BASE_URL}/image-translation`,
  /** Relative to `AI_AUTH_SERVICE_URL`. */
  auth: { method: 'POST', path: '/token' },
} as const
