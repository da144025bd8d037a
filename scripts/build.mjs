// Builds everything that runs: the shell, the bridge script, the host layer, the local service and the pages.
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { rolldown } from 'rolldown'
import { build as buildPages } from 'vite'

const at = path => fileURLToPath(new URL(`../${path}`, import.meta.url))

const programs = [
  { input: 'src/shell/main.ts', file: 'dist/shell/main.cjs' },
  { input: 'src/shell/bridge/preload.ts', file: 'dist/shell/preload.cjs' },
  { input: 'host/register.ts', file: 'dist/host/register.cjs' },
  { input: 'host/page/main.ts', file: 'dist/host/page.js', format: 'iife' },
  { input: 'service/main.ts', file: 'dist/service/main.cjs' },
  ...[
    'recorder/win/mix_lib_node',
    'recorder/mac/mac_record_helper',
    'window-manager',
    'audio-codec',
  ].map(path => standIn(path)),
  standIn('headset/index', '@zentriq/headset-sdk'),
]

/** Takes the place of a native module that isn't here. */
function standIn(path, module = path) {
  return { input: `native/stand-ins/${path}.ts`, file: `dist/stand-ins/${module}.cjs` }
}

/** A deployment's own settings: a JSON file named in APP_BUILD_ENV. */
const settings = process.env.APP_BUILD_ENV
  ? JSON.parse(readFileSync(process.env.APP_BUILD_ENV, 'utf8'))
  : undefined
const define = { __BUILD_ENV__: `${JSON.stringify(settings)}` }

async function buildProgram({ input, file, format = 'cjs' }) {
  const bundle = await rolldown({
    input: at(input),
    platform: 'node',
    external: ['electron', 'bufferutil', 'utf-8-validate', 'opusscript'],
    resolve: { alias: { '@': at('src') } },
    tsconfig: false,
    transform: { define },
  })
  await bundle.write({ file: at(file), format, codeSplitting: false, sourcemap: format === 'cjs' })
  await bundle.close()
}

/** Left out, a setting stays empty, and nobody may notice before the first update. */
function tellMissing() {
  const [, local = ''] = readFileSync(at('src/common/build-env.ts'), 'utf8').split(
    'localSettings = {',
  )
  const keys = [...local.matchAll(/^ {2}([A-Z][A-Z_]+):/gm)].map(([, key]) => key)
  const missing = keys.filter(key => !(key in settings))
  if (missing.length > 0) console.warn(`Not set by the deployment: ${missing.join(', ')}`)
}

export async function build() {
  if (settings) tellMissing()
  await Promise.all([
    ...programs.map(buildProgram),
    buildPages({ configFile: at('vite.config.ts'), logLevel: 'warn', define }),
  ])
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build()
