const name = (langCode: string, zh: string, en: string) => ({ langCode, zh, en })

/** Languages that only older records and devices know; the language catalogue lacks them. */
const extra = [
  name('bo-CN', '藏语', 'Tibetan'),
  name('ug-CN', '维吾尔语', 'Uyghur'),
  name('ka-GE', '格鲁吉亚语', 'Georgian'),
  name('hy-AM', '亚美尼亚语', 'Armenian'),
]

export const extraLanguages = {
  zh_CN: extra.map(({ langCode, zh }) => ({ langCode, langName: zh })),
  en: extra.map(({ langCode, en }) => ({ langCode, langName: en })),
}

/** The languages of documents, in the order in which clients offer them. */
export const documentLanguages = {
  zh: { nameCN: '中文', nameEN: 'Chinese' },
  en: { nameCN: '英语', nameEN: 'English' },
  ja: { nameCN: '日语', nameEN: 'Japanese' },
  ko: { nameCN: '韩语', nameEN: 'Korean' },
  fr: { nameCN: '法语', nameEN: 'French' },
  de: { nameCN: '德语', nameEN: 'German' },
  es: { nameCN: '西班牙语', nameEN: 'Spanish' },
  ru: { nameCN: '俄语', nameEN: 'Russian' },
  it: { nameCN: '意大利语', nameEN: 'Italian' },
  pt: { nameCN: '葡萄牙语', nameEN: 'Portuguese' },
  ar: { nameCN: '阿拉伯语', nameEN: 'Arabic' },
  th: { nameCN: '泰语', nameEN: 'Thai' },
  vi: { nameCN: '越南语', nameEN: 'Vietnamese' },
}
