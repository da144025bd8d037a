import type { ObjectDirective } from 'vue'

const rtlLanguageBases = new Set('ar dv fa he ps sd ug uyghur ur yi'.split(' '))

/** Kazakh is written in Arabic letters in China alone. */
const RTL_KAZAKH = 'kk-CN'

/** Whether text in this language of the catalogue runs from right to left. */
export function isRTL(langCode: string) {
  const code = langCode.trim().replaceAll('_', '-')
  const base = code.split('-', 1)[0] ?? ''
  return code === RTL_KAZAKH || rtlLanguageBases.has(base.toLowerCase())
}

export function getDirectionStyle(langCode: string) {
  return isRTL(langCode)
    ? ({ direction: 'rtl', textAlign: 'right' } as const)
    : ({ direction: 'ltr', textAlign: 'left' } as const)
}

/** Languages that the catalogue calls by another name than the web does. */
const tags: Readonly<Record<string, string>> = {
  cmn: 'zh',
  cn: 'zh',
  tibetan: 'bo',
  uyghur: 'ug',
}

/**
 * The language for the `lang` attribute, which chooses a reader's voice and the shapes of characters.
 * There is none for "lang-Auto".
 */
export function languageTag(langCode: string) {
  const [base = '', ...rest] = langCode.trim().replaceAll('_', '-').split('-')
  const isKnown = base !== '' && base !== 'lang'
  return isKnown ? [tags[base.toLowerCase()] ?? base, ...rest].join('-') : undefined
}

function apply(element: HTMLElement, { value = '' }: { value?: string }) {
  const tag = languageTag(value)
  if (tag) element.lang = tag
  else element.removeAttribute('lang')
  if (value) Object.assign(element.style, getDirectionStyle(value))
}

/** `v-direction="langCode"`: lets a text run, sound and look as its language does. */
export const vDirection: ObjectDirective<HTMLElement, string | undefined> = {
  mounted: apply,
  // The same language again would still make the browser style the whole text anew.
  updated(element, binding) {
    if (binding.value !== binding.oldValue) apply(element, binding)
  },
}
