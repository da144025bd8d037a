import { type BuildEnv, type BuildEnvKey, buildEnv, requiredEnv } from './build-env'

/**
 * The address of a socket: a setting, or what lies below it. A setting that is missing or not `wss` raises an
 * error that names it, at the moment the address is needed.
 */
export function socketAddress(
  key: Extract<BuildEnvKey, `${string}WS_${string}`>,
  path: '' | `/${string}` = '',
  env: Partial<BuildEnv> = buildEnv,
) {
  const address = requiredEnv(key, env).replace(/\/+$/, '') + path
  if (!address.startsWith('wss://')) throw new Error(`${key} must use wss://`)
  return address
}

/** Where the speech cloud's services listen: sockets without a query, and the token request. */
export const aiPlatformConfig = {
  get textTrans() {
    return socketAddress('TEXT_TRANSLATION_WS_URL')
  },
  get langDetect() {
    return socketAddress('LANGUAGE_DETECTION_WS_URL')
  },
  get tts() {
    return socketAddress('WS_BASE_URL', '/tts/tts')
  },
  get aiAssist() {
    return socketAddress('AI_ASSIST_WS_URL')
  },
  get isttrans() {
    return socketAddress('INTERPRETATION_WS_URL')
  },
  get imgtrans() {
    return socketAddress('IMAGE_TRANSLATION_WS_URL')
  },
  /** Relative to `AI_AUTH_SERVICE_URL`. */
  auth: { method: 'POST', path: buildEnv.AI_AUTH_TOKEN_PATH },
} as const
