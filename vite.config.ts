import { readdirSync, readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { normalizePath, type Plugin, type Rolldown } from 'vite'
import { defineConfig } from 'vitest/config'
import { chooseHost } from './scripts/set-up.mjs'

/** With slashes on every system, as in the names of modules. */
const at = (path: string) => normalizePath(fileURLToPath(new URL(path, import.meta.url)))
const screens = at('src/screens')
const pages = readdirSync(screens).filter(name => name.endsWith('.html'))

/** Character tables, fonts, decoders and colours that the reader of PDFs fetches when a document needs them. */
const pdfData = (): Plugin => ({
  name: 'pdf-data',
  generateBundle() {
    for (const folder of ['cmaps', 'standard_fonts', 'iccs', 'wasm']) {
      const source = at(`node_modules/pdfjs-dist/${folder}`)
      for (const name of readdirSync(source)) {
        // For documents with scripts, and for browsers without WebAssembly.
        if (/quickjs|nowasm/i.test(name)) continue
        const file = {
          fileName: `pdf/${folder}/${name}`,
          source: readFileSync(`${source}/${name}`),
        }
        this.emitFile({ type: 'asset', ...file })
      }
    }
  },
})

type Modules = Pick<Rolldown.PluginContext, 'getModuleInfo'>

/** The modules that are there once those have loaded. */
function loadedWith(entries: string[], modules: Modules) {
  const loaded = new Set(entries)
  for (const id of loaded) {
    // Names all of its components, most of which are left out.
    if (id.endsWith('element-plus/es/index.mjs')) loaded.delete(id)
    else for (const next of modules.getModuleInfo(id)?.importedIds ?? []) loaded.add(next)
  }
  return loaded
}

const mainScript = `${screens}/app/main.ts`
/** All that comes from the library of widgets at the start. */
const button = at('node_modules/element-plus/es/components/button/index.mjs')
let atStart: Set<string> | undefined
let inOtherWindows: Set<string> | undefined

/** What the main window shows first comes in two files, one of which it shares with other windows. */
function startFile(id: string, modules: Modules) {
  atStart ??= loadedWith(
    [mainScript, `${screens}/translate/TextTranslatePage.vue`, button],
    modules,
  )
  if (id === mainScript || !atStart.has(id)) return null
  const others = pages.filter(name => name !== 'main.html')
  inOtherWindows ??= loadedWith(
    others.map(name => `${screens}/${name}`),
    modules,
  )
  return inOtherWindows.has(id) ? 'shared' : 'start'
}

/**
 * What pages begin with, in a few files: each request costs more than a small file's content, and
 * large files are read side by side. The floating ball needs the bridge alone.
 */
const sharedFiles = [
  { name: 'bridge', test: /foundation\/bridge\.ts$/, priority: 4 },
  { name: 'vue', test: /node_modules\/@?vue\//, priority: 3 },
  { name: 'texts', test: /src\/assets\/locales\//, priority: 2 },
  {
    name: 'page',
    test: /foundation\/((page|clipboard|latest-only)\.ts|widgets\/IconFont)/,
    priority: 1,
  },
  { name: startFile, debugName: 'start', includeDependenciesRecursively: false },
]

/** A machine that many share may stop for seconds at any moment; what fails twice is broken. */
const retry = process.env.CI ? 1 : 0

/**
 * They press global shortcuts, choose in the tray, plug displays in and replace a tool of the system, which
 * only the host layer lets them do.
 */
const hostTests = ['host', 'quick-access', 'screenshot-overlay', 'screenshot-shell', 'updates']

export default defineConfig({
  root: screens,
  base: './',
  plugins: [vue(), pdfData()],
  // Parts of vue-i18n that nothing uses.
  define: {
    __VUE_I18N_FULL_INSTALL__: false,
    __VUE_I18N_LEGACY_API__: false,
    __INTLIFY_PROD_DEVTOOLS__: false,
  },
  resolve: { alias: { '@': at('src') } },
  build: {
    outDir: at('dist/screens'),
    emptyOutDir: true,
    target: 'chrome140',
    modulePreload: { polyfill: false },
    assetsInlineLimit: 4096,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: Object.fromEntries(pages.map(name => [name.slice(0, -5), `${screens}/${name}`])),
      output: { codeSplitting: { groups: sharedFiles } },
    },
  },
  test: {
    // Each test of the application has one of its own, with several processes: more at once take as long.
    maxWorkers: Math.min(4, availableParallelism()),
    projects: [
      {
        extends: true,
        root: at('.'),
        test: {
          name: 'unit',
          include: ['{src,host,native,service}/**/*.test.ts'],
          testTimeout: 20_000,
        },
      },
      {
        extends: true,
        root: at('.'),
        test: {
          name: 'application',
          include: ['tests/**/*.test.ts'],
          exclude:
            chooseHost() === 'electron' ? hostTests.map(name => `tests/${name}.test.ts`) : [],
          setupFiles: 'tests/display.ts',
          testTimeout: 120_000,
          retry,
          expect: { poll: { timeout: 15_000 } },
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
