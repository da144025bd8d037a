import type { LocaleModule, LocaleTree } from './types'

export type { LocaleModule, LocaleTree, TextTree } from './types'

/** No two modules share a section, so their order does not matter. */
function assemble(files: Record<string, LocaleModule>): LocaleTree {
  const modules = Object.values(files)
  return {
    message: Object.assign({}, ...modules.map(module => module.message)),
    image: Object.assign({}, ...modules.map(module => module.image)),
    video: Object.assign({}, ...modules.map(module => module.video)),
  }
}

export const zhCN = assemble(import.meta.glob('./zh-cn/*.ts', { eager: true, import: 'default' }))
export const enUS = assemble(import.meta.glob('./en-us/*.ts', { eager: true, import: 'default' }))
