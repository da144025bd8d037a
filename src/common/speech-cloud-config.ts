import { type BuildEnv, buildEnv, requiredEnv } from './build-env'

/**
 * The address of a socket below one of the base settings. A setting that is missing or not `wss`
 * raises an error that names it, at the moment the address is needed.
 */
export function socketAddress(
  key: 'API_WS_BASE_URL' | 'NEW_WS_BASE_URL' | 'SAAS_WS_BASE_URL' | 'WS_BASE_URL',
  path: `/${string}`,
  env: Partial<BuildEnv> = buildEnv,
) {
  const address = requiredEnv(key, env).replace(/\/+$/, '') + path
  if (!address.startsWith('wss://')) throw new Error(`${key} must use wss://`)
  return address
}

/** Where the speech cloud's services listen: sockets without a query, and the token request. */
export const aiPlatformConfig = {
  get textTrans() {
    return socketAddress('WS_BASE_URL', '/text-translation')
  },
  get langDetect() {
    return socketAddress('WS_BASE_URL', '/language-detection')
  },
  get tts() {
    return socketAddress('WS_BASE_URL', '/tts/tts')
  },
  get aiAssist() {
    return socketAddress('WS_BASE_URL', '/ai-assist')
  },
  get isttrans() {
    return socketAddress('WS_BASE_URL', '/interpretation')
  },
  get imgtrans() {
    return socketAddress('WS_BASE_URL', '/image-translation')
  },
  /** Relative to `AI_AUTH_SERVICE_URL`. */
  auth: { method: 'POST', path: '/token' },
} as const
