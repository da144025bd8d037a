/*
 * Checks how catalogues are read and converted, on the archive in the assets as well as on small
 * ones built in memory. The packaged archive takes the same unzipping and parsing path as a
 * download, so one that can't be read fails here.
 */
import { readFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import { convertCatalogue, type LangConfigV2, sortLangList } from './catalogue'
import { readCatalogueZip } from './catalogue-download'

const packaged = () =>
  readCatalogueZip(readFileSync(`${import.meta.dirname}/../../../assets/languages/catalogue.zip`))

describe('the packaged catalogue', () => {
  it('is what the list of languages says', () => {
    const source = JSON.parse(
      readFileSync(`${import.meta.dirname}/../../../assets/languages/languages.json`, 'utf8'),
    )
    // Order counts too: the archive must list the languages in the sequence of languages.json.
    expect(packaged().ls.map(({ lc, attr }) => [lc, attr.zh_CN?.ln, attr.en?.ln])).toEqual(
      source.languages.map(({ code, zh, en }: Record<string, string>) => [code, zh, en]),
    )
  })

  it('serves in both interface languages', () => {
    for (const names of ['zh_CN', 'en'] as const) {
      const { langList, srcToTargetMap, targetToSrcMap } = convertCatalogue(packaged(), names)
      expect(langList.length).toBeGreaterThanOrEqual(30)
      // Each map has one key per code, so equal sizes mean as many sources, and as many targets,
      // as there are languages.
      expect(srcToTargetMap.size).toBe(langList.length)
      expect(targetToSrcMap.size).toBe(langList.length)
    }
  })
})

it('takes the first JSON file of the archive, whatever its name is written like', () => {
  const catalogue: LangConfigV2 = { ls: [], tcm: {}, rs: [] }
  const zip = zipSync({
    'languages.json/': new Uint8Array(),
    'notes.txt': strToU8('no'),
    'LANG.JSON': strToU8(JSON.stringify(catalogue)),
    'z.json': strToU8('no'),
  })
  // 'languages.json/' is a folder entry and 'notes.txt' has the wrong ending, which leaves
  // 'LANG.JSON'. Picking 'z.json' would raise an error, as its content is no JSON.
  expect(readCatalogueZip(zip)).toEqual(catalogue)
  expect(() => readCatalogueZip(zipSync({ 'a.txt': strToU8('') }))).toThrow('JSON File Not Found')
})

it('refuses a catalogue that lacks a name, and speaks only where it has settings', () => {
  const catalogue: LangConfigV2 = {
    ls: [{ lc: 'ja-JP', attr: { en: { ln: 'Japanese', i: 'J' } }, spt: 1, tc: 'none' }],
    tcm: {},
    rs: [{ slc: 'en-US', tlc: 'ja-JP', spl: '1', hi: '1' }],
  }
  expect(() => convertCatalogue(catalogue, 'zh_CN')).toThrow('ja-JP has no name in zh_CN')
  const { langList, srcToTargetMap, targetToSrcMap } = convertCatalogue(catalogue, 'en')
  expect(langList[0]).toMatchObject({ langNameCN: 'Japanese', supportTTS: true })
  // The key 'none' is missing from the empty tcm, so there are no settings, although spt 1 makes
  // supportTTS true.
  expect(langList[0]?.ttsConfig).toBeUndefined()
  expect(srcToTargetMap.get('en-US')).toMatchObject([{ targetLangCode: 'ja-JP', supportLLM: '1' }])
  expect(targetToSrcMap.get('ja-JP')).toMatchObject([{ targetLangCode: 'en-US', supportLLM: '1' }])
})

it('groups the languages by the initial of their sort key', () => {
  const languages = ['Yb', 'A', 'Ya', 'B', 'Ya'].map((sortCN, i) => ({
    langCode: `${i}`,
    langNameCN: '',
    sortCN,
  }))
  // The sorted keys are A, B, Ya, Ya, Yb. Equal keys keep their order, so 2 comes before 4, and 0
  // ends the row of Y.
  const rows = sortLangList(languages).map(row => row.map(({ langCode }) => langCode))
  expect(rows).toEqual([['1'], ['3'], ['2', '4', '0']])
})
