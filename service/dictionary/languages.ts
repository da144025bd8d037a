import type { Script } from './cedict'

/** The language of a code such as "cmn-Hans-CN", "en-US" or "fr". */
export function languageOf(code: string) {
  const [language = ''] = code.toLowerCase().split(/[-_]/)
  return ['cmn', 'yue', 'zh'].includes(language) ? 'zh' : language
}

/** The script that a Chinese language is written in. */
export const scriptOfCode = (code: string): Script =>
  /hant|yue|tw|hk/i.test(code) ? 'traditional' : 'simplified'
