// Packs languages.json into catalogue.zip, in the form in which the service publishes catalogues:
//   node src/assets/languages/build.mjs
import { readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'
import { createCatalogue } from './catalogue.mjs'

const at = name => fileURLToPath(new URL(name, import.meta.url))
const catalogue = createCatalogue(JSON.parse(readFileSync(at('languages.json'), 'utf8')))

const files = { 'languages.json': strToU8(JSON.stringify(catalogue)) }
writeFileSync(at('catalogue.zip'), zipSync(files, { level: 9, mtime: '2025-01-01' }))
