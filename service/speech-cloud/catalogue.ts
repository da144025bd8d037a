import { strToU8, zipSync } from 'fflate'
import { type Catalogue, createCatalogue } from '../../src/assets/languages/catalogue.mjs'
import { createEarbudLanguages } from '../../src/assets/languages/earbuds.mjs'
import languageList from '../../src/assets/languages/languages.json'
import type { Endpoints } from '../endpoints'
import { texts } from '../fields'
import { ok } from '../reply'

/** Languages that the service took up after the application's own copy of the catalogue was packed. */
const newer = [
  { code: 'hr-HR', zh: '克罗地亚语', initial: 'K', en: 'Croatian', voices: 'female' },
  { code: 'sl-SI', zh: '斯洛文尼亚语', initial: 'S', en: 'Slovenian' },
]

const allLanguages = { ...languageList, languages: [...languageList.languages, ...newer] }

export const catalogue: Catalogue = {
  ...createCatalogue(allLanguages),
  dp: 'online',
}

const languages = new Map(catalogue.ls.map(language => [language.lc, language]))
const relations = new Map(catalogue.rs.map(pair => [`${pair.slc} ${pair.tlc}`, pair]))

export const isLanguage = (code: string) => languages.has(code)

/** The pair of languages, if the service translates it; `spl` "1" says that the large model does too. */
export const relationOf = (source: string, target: string) => relations.get(`${source} ${target}`)

/** A language's name in the language of the interface; the code for what the catalogue lacks. */
export const languageName = (code: string, language: 'zh_CN' | 'en') =>
  languages.get(code)?.attr[language]?.ln ?? code

export const canSpeak = (code: string) => languages.get(code)?.spt === true

const PATH = '/files/languages.zip'
const EARBUDS_PATH = '/files/earbud-languages.zip'

/** The JSON file lies behind a folder and has its ending in capitals, as archives in the field do. */
function pack(content: object) {
  const json = strToU8(JSON.stringify(content))
  return Buffer.from(zipSync({ 'languages/': new Uint8Array(), 'languages/ONLINE.JSON': json }))
}

export function registerCatalogue({ http, openBusiness, origin }: Endpoints) {
  const archives = {
    [PATH]: pack(catalogue),
    [EARBUDS_PATH]: pack(createEarbudLanguages(allLanguages, 'online')),
  }
  for (const [path, body] of Object.entries(archives)) {
    http(path, () => ({ headers: { 'Content-Type': 'application/zip' }, body }))
  }

  openBusiness('/business/v1/checkTransConfig', ({ fields }) => {
    const scenes = texts(fields, 'sceneList')
    return ok({
      ...(scenes.includes('text') && {
        text: { url: `${origin}${PATH}`, version: catalogue.dp },
      }),
      ...(scenes.includes('earphoneCallSimul') && {
        dialogSimul: { url: `${origin}${EARBUDS_PATH}` },
      }),
    })
  })
}
