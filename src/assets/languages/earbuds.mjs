import { createCatalogue } from './catalogue.mjs'

/** Written and spoken beside Chinese, so the lists show them in groups of their own. */
const ethnic = new Set(['tibetan-CN', 'uyghur-CN'])
const dialects = new Set(['yue-Hant-HK'])

/** Lays a list of languages out in the form in which the service publishes those of its earbuds. */
export function createEarbudLanguages(list, version) {
  const spoken = list.languages.filter(({ code, voices }) => voices || ethnic.has(code))
  const { rs } = createCatalogue({ ...list, languages: spoken })
  const related = (from, to) =>
    Object.fromEntries(
      spoken.map(({ code }) => [
        code,
        rs.filter(pair => pair[from] === code).map(pair => ({ targetLangCode: pair[to] })),
      ]),
    )
  return {
    defaultPath: '/v1/earphone',
    version,
    langList: spoken.map(language => ({
      langCode: language.code,
      langNameCN: language.zh,
      langNameEn: language.en,
      ...groupsOf(language),
      ttsConfig: {
        speakers: list.voices[language.voices ?? 'female'].map(({ vn }) => ({ voiceName: vn })),
        speed: 50,
      },
    })),
    hosts: {},
    srcToTargetMap: related('slc', 'tlc'),
    targetToSrcMap: related('tlc', 'slc'),
  }
}

function groupsOf({ code, initial, en }) {
  if (ethnic.has(code)) return { sortCN: '民族语言', enSort: 'Ethnic language' }
  if (dialects.has(code)) return { sortCN: '方言', enSort: 'Dialect' }
  return { sortCN: initial, enSort: en[0] }
}
