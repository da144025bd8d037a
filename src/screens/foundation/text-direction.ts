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
