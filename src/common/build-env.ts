/**
 * The settings that are fixed when the application is built: service addresses, identifiers, access
 * keys, links and versions. Shell and pages are built with the same record.
 *
 * Those below point at the local service, with identifiers and keys that are worth nothing elsewhere. A
 * deployment names a JSON file with its own values for all of them in `APP_BUILD_ENV` when it builds.
 */
import { version } from '../../package.json'

declare const __BUILD_ENV__: Partial<Record<string, string | number>> | undefined

const LOCAL_SERVICE = '127.0.0.1:18443'

/** What a deployment needn't set. */
const defaults = {
  APP_MODE: 'production',
  APP_VERSION: version,
  /** The https address of the analytics service's script. Empty: no script. */
  COLLECTOR_URL: '',
  /** Optional integrity digest of the collector script, such as "sha384-…". */
  COLLECTOR_INTEGRITY: '',
  /** Public key (PEM) of the website; the login travels to it only enciphered. Empty: links open without login. */
  WEBSITE_PUBLIC_KEY: '',
  /** Terms that an ordinary termbase holds. */
  MAX_CONTENT_COUNT: '100',
  /** What the glossaries of a translator device hold where the service doesn't say. */
  PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT: '200',
  PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT: '200',
  /** Megabytes; a file with terms must be smaller. */
  MAX_SIZE: '20',
  /** Deployments' files hold these too, but nothing reads them. */
  ACCOUNT_COMMON_URL: '',
  FYJ_ACCESSKEY_ID: '',
  FYJ_ACCESSKEY_SECRET: '',
  HARDWARE_API_BASE_URL: '',
  HARDWARE_API_WS_BASE_URL: '',
  SAAS_WS_BASE_URL: '',
}

const localSettings = {
  ACCOUNT_ACCESSKEY_ID: 'qXVP9f6u7v8fsZ5bYM3iSPnlrRnp3c/sLv0whEddH2w=',
  ACCOUNT_ACCESSKEY_SECRET: 'FQZTsBlx9SSCqm8KAxJ6qtiGUZ9/tIuiMjyp0S/2XfhZsinhzu+HFx+eHKNBvOjI',
  ACCOUNT_APPID: 'LOCALACC',
  ACCOUNT_BASE_URL: `https://${LOCAL_SERVICE}/account`,
  AI_AUTH_SERVICE_URL: `https://${LOCAL_SERVICE}/auth/v1`,
  AI_PLATFORM_ACCESSKEY: '00000000-0000-4000-8000-00000000c0de',
  AI_PLATFORM_APPID: 'LOCALAPP',
  AI_PLATFORM_BIZID: '0c0ffee0',
  AI_PLATFORM_VER: '1.0',
  API_BASE_URL: `https://${LOCAL_SERVICE}`,
  API_WS_BASE_URL: `wss://${LOCAL_SERVICE}`,
  DESKTOP_AI_PLATFORM_HEADPHONE_MODELID: 'LocalEar',
  DESKTOP_AI_PLATFORM_MODELID: 'LocalPc1',
  FYJ_IAT_TERM_TEMPLATE_URL: `https://${LOCAL_SERVICE}/web/翻译机行业定制术语库模板-识别.xlsx`,
  FYJ_TERM_TEMPLATE_URL: `https://${LOCAL_SERVICE}/web/翻译机行业定制术语库模板.xlsx`,
  HEADSET_PRODUCT_URL: `https://${LOCAL_SERVICE}/web/headset`,
  LEGAL_NOTICE_URL: `https://${LOCAL_SERVICE}/web/legal-notice`,
  NEW_WS_BASE_URL: `wss://${LOCAL_SERVICE}`,
  OUTTER_LINK_MANUAL: loginRedirect('human-translation', '0000a001'),
  OUTTER_LINK_VANTRA: loginRedirect('live-interpretation', '0000a002'),
  OUTTER_LINK_DUBORA: loginRedirect('subtitles', '0000a003'),
  PRIVACY_POLICY_URL: `https://${LOCAL_SERVICE}/web/privacy`,
  QUORVIX_ACCESSKEY_ID: 'KGYfa6Wd+mqZAo0N6bSObe3UU8tn6XKRhzQwc8eP3RI=',
  QUORVIX_ACCESSKEY_SECRET: 'dtIxEaKB/nJqtehYDLP3SU6b2jgyQvIlzywgOclpViHQKCeVmmqz2GEZYofsTR5j',
  QUORVIX_MAGICNAME: 'Quorvix',
  TERM_TEMPLATE_URL: `https://${LOCAL_SERVICE}/web/术语库模板.xlsx`,
  USER_AGREEMENT_URL: `https://${LOCAL_SERVICE}/web/agreement`,
  WEB_URL: `https://${LOCAL_SERVICE}/web`,
  WS_BASE_URL: `wss://${LOCAL_SERVICE}`,
  /** The sockets of the speech platform that have addresses of their own, and the path of its tokens. */
  TEXT_TRANSLATION_WS_URL: `wss://${LOCAL_SERVICE}/text-translation`,
  LANGUAGE_DETECTION_WS_URL: `wss://${LOCAL_SERVICE}/language-detection`,
  AI_ASSIST_WS_URL: `wss://${LOCAL_SERVICE}/ai-assist`,
  INTERPRETATION_WS_URL: `wss://${LOCAL_SERVICE}/interpretation`,
  IMAGE_TRANSLATION_WS_URL: `wss://${LOCAL_SERVICE}/image-translation`,
  AI_AUTH_TOKEN_PATH: '/token',
  QZ_ACCOUNT_PRIVACY_POLICY_URL: `https://${LOCAL_SERVICE}/web/account-privacy`,
  QZ_ACCOUNT_USE_AGREEMENT_URL: `https://${LOCAL_SERVICE}/web/account-agreement`,
  /** Key (16 characters) and vector (15 characters) that decipher the stored access keys. */
  ACCESSKEY_CIPHER_KEY: 'morning-tea-4-2!',
  ACCESSKEY_CIPHER_IV: 'quiet-harbour-7',
  /** Collector app ids of the analytics service. */
  COLLECTOR_APPID_MAC: 'D00000000a',
  COLLECTOR_APPID_WINDOWS: 'D00000000b',
  /** Hosts that updates may come from, separated by commas. */
  UPDATE_ALLOWED_DOMAINS: '127.0.0.1, localhost',
  /**
   * Publisher that must have signed an installer, as its certificate says: on macOS "Name (TEAM)", where the
   * disk image itself has to be signed too.
   */
  UPDATE_PUBLISHER: 'Local publisher',
  MOBILE_DOWNLOAD_URL: `https://${LOCAL_SERVICE}/web/mobile?channel=3`,
  /** Public filing numbers of the generative models, and the name of the one behind instant answers. */
  EMBERA_FILING_NUMBER: 'LOCAL-0001',
  TAZU_MODEL_NAME: 'Local',
  TAZU_MODEL_FILING_NUMBER: 'LOCAL-0002',
}

export type BuildEnvKey = keyof typeof defaults | keyof typeof localSettings
export type BuildEnv = Readonly<Record<BuildEnvKey, string>>

function loginRedirect(page: string, business: string) {
  const location = encodeURIComponent(`https://${LOCAL_SERVICE}/web/${page}`)
  return `https://${LOCAL_SERVICE}/AccountService/v1/loginRedirect/saasToken?token=LOGIN_TOKEN&location=${location}&from=desktop&bizId=${business}`
}

/** Where the local service listens in a development run; the shell and the bridge script set it. */
function localService() {
  return (globalThis as { localServiceHost?: string }).localServiceHost ?? LOCAL_SERVICE
}

function createBuildEnv(): BuildEnv {
  // What a deployment has forgotten must not lead to the local service.
  const others = Object.fromEntries(Object.keys(localSettings).map(key => [key, '']))
  const settings =
    typeof __BUILD_ENV__ === 'undefined' ? localSettings : { ...others, ...__BUILD_ENV__ }
  const host = localService()
  const entries = Object.entries({ ...defaults, ...settings }).map(([key, value]) => [
    key,
    `${value ?? ''}`
      .replaceAll(LOCAL_SERVICE, host)
      .replaceAll(encodeURIComponent(LOCAL_SERVICE), encodeURIComponent(host)),
  ])
  return Object.freeze(Object.fromEntries(entries))
}

export const buildEnv = createBuildEnv()

/** The trimmed value of a setting; raises an error that names the key when it is missing or empty. */
export function requiredEnv(key: BuildEnvKey, env: Partial<BuildEnv> = buildEnv) {
  const value = env[key]?.trim()
  if (!value) throw new Error(`Missing ${key}`)
  return value
}
