import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** Decides in place of `nav.needLogin` where it is set. */
    requiresAuth?: boolean
    headerType?: string
    /** Whether the account menu shows the user on this page. */
    showUserInfo?: boolean
    nav?: { key?: string; label?: string; needLogin: boolean; isBeat?: boolean }
  }
}

export const HOME = '/text-translate'

/** Paths that stay open without login. */
export const whiteList: readonly string[] = [HOME, '/doc-translate', '/format-convert', '/ta-zu']

const common = { headerType: 'nav', showUserInfo: true }
const needLogin = true

export const routes: RouteRecordRaw[] = [
  {
    path: HOME,
    name: 'text-translate',
    component: () => import('../translate/TextTranslatePage.vue'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/doc-translate',
    name: 'doc-translate',
    component: () => import('../documents/DocTranslatePage.vue'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/format-convert',
    name: 'format-convert',
    component: () => import('../documents/FormatConvertPage.vue'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/simultaneous-interpretation',
    name: 'simultaneous-interpretation',
    component: () => import('../realtime/SimultaneousInterpretationPage.vue'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/data-center',
    name: 'dataCenter',
    component: () => import('../records/DataCenterPage.vue'),
    meta: { ...common, nav: { key: 'data', label: 'navHeader.dataCenter', needLogin } },
  },
  {
    path: '/terminology-database',
    name: 'terminologyDatabase',
    component: () => import('../termbase/TerminologyDatabasePage.vue'),
    meta: {
      ...common,
      nav: { key: 'terminology', label: 'navHeader.terminologyDatabase', needLogin },
    },
  },
  {
    path: '/smart-hardware',
    name: 'smartHardware',
    component: () => import('../headset/SmartHardwarePage.vue'),
    meta: { ...common, nav: { key: 'smartHardware', label: 'navHeader.smartHardware', needLogin } },
  },
  {
    path: '/ai-simultaneous-interpretation',
    name: 'ai-simultaneous-interpretation',
    component: () => import('../headset/AiSimultaneousInterpretationPage.vue'),
    meta: {
      ...common,
      requiresAuth: true,
      nav: {
        key: 'aiSimultaneousInterpretation',
        label: 'navHeader.aiSimultaneousInterpretation',
        needLogin,
      },
    },
  },
  {
    path: '/ta-zu',
    name: 'ta-zu',
    component: () => import('../instant-answer/TazuPage.vue'),
    meta: { ...common, nav: { needLogin, isBeat: true } },
  },
  { path: '/', redirect: HOME },
  { path: '/:rest(.*)*', redirect: HOME },
]

export const router = createRouter({ history: createWebHashHistory(), routes })
