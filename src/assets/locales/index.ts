import enModules from './en-us'
import type { LocaleModule, LocaleTree } from './types'
import zhModules from './zh-cn'

export type { LocaleModule, LocaleTree, TextTree } from './types'

function assemble(modules: LocaleModule[]): LocaleTree {
  return {
    message: Object.assign({}, ...modules.map(module => module.message)),
    image: Object.assign({}, ...modules.map(module => module.image)),
    video: Object.assign({}, ...modules.map(module => module.video)),
  }
}

export const zhCN = assemble(zhModules)
export const enUS = assemble(enModules)
