// Packs languages.json into catalogue.zip, in the form in which the service publishes catalogues:
//   node src/assets/languages/build.mjs
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'

const at = name => fileURLToPath(new URL(name, import.meta.url))
const { voices, largeModel, languages } = JSON.parse(readFileSync(at('languages.json'), 'utf8'))

/** Languages outside the large model go into and out of these only. */
const HUBS = ['cmn-Hans-CN', 'en-US']
const HOST = '1'

function relation(source, target) {
  const supported = largeModel.includes(source) && largeModel.includes(target)
  if (!supported && !HUBS.includes(source) && !HUBS.includes(target)) return []
  return [{ slc: source, tlc: target, spl: supported ? '1' : '0', hi: HOST }]
}

const codes = languages.map(({ code }) => code)
const catalogue = {
  dp: '',
  hs: [],
  ls: languages.map(({ code, zh, initial, en, voices: tc = '' }) => ({
    lc: code,
    attr: { zh_CN: { ln: zh, i: initial }, en: { ln: en, i: en[0] } },
    spt: tc !== '',
    tc,
  })),
  tcm: Object.fromEntries(
    Object.entries(voices).map(([key, sk]) => [key, { se: 50, path: '/v3/tts/tts', hi: HOST, sk }]),
  ),
  rs: codes.flatMap(source =>
    codes.filter(target => target !== source).flatMap(target => relation(source, target)),
  ),
}

const files = { 'languages.json': strToU8(JSON.stringify(catalogue)) }
writeFileSync(at('catalogue.zip'), zipSync(files, { level: 9, mtime: '2025-01-01' }))
