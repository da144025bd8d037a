// Packs languages.json into the two archives, in the forms in which the service publishes them:
//   node src/assets/languages/build.mjs
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'
import { createCatalogue } from './catalogue.mjs'
import { createEarbudLanguages } from './earbuds.mjs'

const at = name => fileURLToPath(new URL(name, import.meta.url))
const list = JSON.parse(readFileSync(at('languages.json'), 'utf8'))

function pack(archive, content) {
  const files = { 'languages.json': strToU8(JSON.stringify(content)) }
  writeFileSync(at(archive), zipSync(files, { level: 9, mtime: '2025-01-01' }))
}

pack('catalogue.zip', createCatalogue(list))
pack('ai-simul-lang.json', createEarbudLanguages(list, 'packaged'))
