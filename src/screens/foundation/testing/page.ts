/** A page without a feature, through which tests drive the foundation in a real browser. */
import { reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { safeCopy } from '../clipboard'
import { bindCrossWindowSync } from '../cross-window-sync'
import { initI18nLocale } from '../locales'
import { renderMarkdown } from '../markdown/render'
import { createPage } from '../page'
import { request, requestWithAbort } from '../request'
import { toast } from '../toast'
import { useUserStore } from '../user-store'

const Empty = { render: () => null }
const router = createRouter({
  history: createMemoryHistory(),
  routes: ['/', '/text-translate', '/data-center'].map(path => ({ path, component: Empty })),
})
const page = createPage(Empty, { router, whiteList: ['/text-translate'] })
await initI18nLocale()
page.mount('#app')

Object.assign(globalThis, {
  foundation: {
    user: useUserStore(),
    router,
    request,
    requestWithAbort,
    toast,
    safeCopy,
    reactive,
    bindCrossWindowSync,
    renderMarkdown,
  },
})
