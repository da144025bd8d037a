const rtlLanguages = new Set(
  (
    'ar-IL ar-EG fa-IR kk-CN ur-IN he-IL uyghur-CN yi-US ps-AR ar-IQ ar-AE ar-DZ ar-OM ar-BH ' +
    'ar-QA ar-KW ar-LB ar-LY ar-MA ar-SA ar-TN ar-SY ar-YE ar-IS'
  ).split(' '),
)

const rtlLanguageBases = new Set('ar dv fa he ps sd ug uyghur ur yi'.split(' '))

/** Whether text in this language of the catalogue runs from right to left. */
export function isRTL(langCode: string) {
  const code = langCode.trim().replaceAll('_', '-')
  const base = code.split('-', 1)[0] ?? ''
  return rtlLanguages.has(code) || rtlLanguageBases.has(base.toLowerCase())
}

export function getDirectionStyle(langCode: string) {
  return isRTL(langCode)
    ? ({ direction: 'rtl', textAlign: 'right' } as const)
    : ({ direction: 'ltr', textAlign: 'left' } as const)
}
