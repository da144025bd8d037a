import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PageOptions } from './wire'

let pageScript: string | undefined

function readPreload(path: string | undefined) {
  if (!path) return ''
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    console.error(`Unable to load preload script: ${path}`, error)
    return ''
  }
}

/** The code that runs in each document before its own: the page's half of this layer, then the preload. */
export function pageCode(options: PageOptions, preload: string | undefined) {
  pageScript ??= readFileSync(join(__dirname, 'page.js'), 'utf8')
  return `(() => {
const hostOptions = ${JSON.stringify(options)}
const hostPreload = function (require, process, module, exports) {${readPreload(preload)}
};
${pageScript}
})()`
}
